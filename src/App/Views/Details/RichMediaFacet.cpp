#include "RichMediaFacet.h"

#include <App/Pages/Playback/IMusicPlayer.h>

namespace Tavu {

using TavuNet::TavuItemType;

namespace {

/// Whether a track of this album or artist is playing now.
bool IsPlayingMusicOf(const TavuNet::TavuItem& directory) {
    const auto* player = IMusicPlayer::Current();
    const auto track = player && player->IsPlaying() ? player->GetMediaTimelineData({}).item : nullptr;
    const QString key = directory.Get("ratingKey");
    return track && !key.isEmpty() &&
           (track->Get("parentRatingKey") == key || track->Get("grandparentRatingKey") == key);
}

}  // namespace

RichMediaFacet::RichMediaFacet(PageBase& page, Kind kind) : PreplayFacet(page), kind_(kind) {
    // A wide window shows the first two commands with their texts. Those that `List` carries out have an empty name,
    // because `List` reports them to the usage metrics itself.
    play_ = Add("", kind == Kind::Video ? QObject::tr("Play") : QObject::tr("Play All"), "play-fill", Place::NarrowBar,
                [this](const QRectF&) { Play(); });
    shuffle_ = Add("", QObject::tr("Shuffle"), "shuffle", Place::NarrowBar,
                   [this](const QRectF&) { List().Play(What::Shuffled); });
    if (kind == Kind::Video) AddWatchedCommands();
    playQueue_ = Add("", QObject::tr("Play queue"), "list-ol", Place::NarrowBar,
                     [this](const QRectF& button) { List().OpenMenu(button); });
    AddSyncCommand();
    AddDeleteCommand(Place::NarrowBar);
    AddShareCommand();
}

void RichMediaFacet::Update() {
    PreplayFacet::Update();
    const bool hasChildren = Data().Container() && !Data().Container()->Children().empty();
    play_->SetEnabled(hasChildren);
    shuffle_->SetEnabled(hasChildren);
    playQueue_->SetHidden(!List().IsPlayQueueButtonVisible());
}

void RichMediaFacet::Play() {
    if (play_->IsEnabled()) List().Play(kind_ == Kind::Video ? What::Unwatched : What::Everything);
}

Async::Task<> RichMediaFacet::ResumeAsync() {
    if (kind_ == Kind::Video) Play();
    co_return;
}

Async::Task<> RichMediaFacet::QueueAsync() {
    if (Item() && Item()->Type() == TavuItemType::SeasonDirectory && play_->IsEnabled()) List().Play(What::Everything);
    co_return;
}

ShareData RichMediaFacet::GetShareData() const {
    ShareData data(*Item());
    data.title = Data().Title();
    data.description = Data().Summary();
    const QString name = Item()->Get("title");
    const bool isPlaying = IsPlayingMusicOf(*Item());
    if (Item()->Type() == TavuItemType::AlbumDirectory)
        data.text = (isPlaying ? QObject::tr("I am playing %1 by %2.") : QObject::tr("I am about to play %1 by %2."))
                        .arg(name, Item()->Get("parentTitle"));
    if (Item()->Type() == TavuItemType::ArtistDirectory)
        data.text = (isPlaying ? QObject::tr("I am playing %1.") : QObject::tr("I am about to play %1.")).arg(name);
    if (kind_ == Kind::Music) return data;

    const int watched = Item()->Get<int>("viewedLeafCount"), all = Item()->Get<int>("leafCount");
    const bool isSeason = Item()->Type() == TavuItemType::SeasonDirectory;
    const QString what = isSeason ? QObject::tr("%1 of %2").arg(name, data.title) : data.title;
    const QString text = watched > 0 && watched < all ? QObject::tr("I am watching %1.")
                         : watched == all             ? QObject::tr("I just watched %1.")
                                                      : QObject::tr("I am about to watch %1.");
    data.text = text.arg(what);
    return data;
}

}  // namespace Tavu
