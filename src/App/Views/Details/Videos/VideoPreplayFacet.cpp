#include "VideoPreplayFacet.h"

#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Popups/Toast.h>
#include <App/Views/Friends/ShareWithOthers.h>
#include <Foundation/MediaDecision/VideoPageSingleItemNavigationParams.h>
#include <Foundation/Requests/Timeouts.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Account/MyTavuQueueClient.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Library/ItemOperationClient.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

const QString origin = "preplay";
constexpr int mostStars = 5;

Async::Task<> RateAsync(std::shared_ptr<TavuItem> item, std::optional<double> rating) {
    co_await ItemOperationClient(item).RateAsync(rating);
    auto* events = EventManager::Current();
    emit events->itemRated(item, rating);
}

struct Absence {
    QString label;
    QString explanation;
};

/// Why the file of a video cannot be played.
Absence ExplainAbsence(const TavuItem& item) {
    const QString unavailable = QObject::tr("Unavailable");
    if (!IsLocallySyncedItem(item))
        return {unavailable, QObject::tr("The media associated with this video is not available. Please check that "
                                         "this file exists and the necessary drive is mounted.")};
    if (SyncStorage::Current()->IsDiskMissing())
        return {unavailable, QObject::tr("The disk with your synced media is missing. Connect it, then try again.")};
    return {QObject::tr("Not fully synced yet"),
            QObject::tr("%1 isn’t fully synced yet. Sync again when its server is available.").arg(item.GetTitle())};
}

}  // namespace

VideoPreplayFacet::VideoPreplayFacet(PageBase& page, HasTrailer hasTrailer) : PreplayFacet(page) {
    const auto begin = [this](Async::Task<> (VideoPreplayFacet::*work)()) {
        return [this, work](const QRectF&) { LogExceptionIfFaulted((this->*work)()); };
    };
    // A wide window shows the first two commands with their texts.
    play_ = Add("play", QObject::tr("Play"), "play-fill", Place::NarrowBar, [this](const QRectF&) { Play(); });
    if (hasTrailer == HasTrailer::Yes)
        trailer_ = Add("trailer", QObject::tr("Trailer"), "film", Place::NarrowBar,
                       begin(&VideoPreplayFacet::PlayPrimaryExtraAsync));
    AddWatchedCommands();
    queue_ = Add("watchLater", QObject::tr("Watch later"), "bookmark", Place::NarrowBar,
                 begin(&VideoPreplayFacet::QueueAsync));
    rate_ = Add("rate", QObject::tr("Rate"), "star", Place::NarrowBar,
                [this](const QRectF& button) { OpenRatings(button); });
    AddSyncCommand();

    AddShareCommand();
    recommend_ = Add("recommend", QObject::tr("Recommend"), "people", Place::More, [this](const QRectF& button) {
        if (Item()) LogExceptionIfFaulted(RecommendAsync(page_, Item(), button));
    });
    versions_ = Add("versions", QObject::tr("Versions"), "layers", Place::More,
                    [this](const QRectF& button) { OpenVersions(button); });
    // Without a name: `PlayQueue` reports the click to the usage metrics itself.
    playlist_ = Add("", QObject::tr("Add to Playlist"), "collection-play", Place::More,
                    [this](const QRectF& button) { Data().PlayQueue()->AddItemToPlaylist(Data(), button); });
    AddDeleteCommand(Place::More);
}

void VideoPreplayFacet::OnNavigatedTo(NavigationMode mode, IPageBase& page) {
    queuedUrl_.clear();  // the user may have removed the video from the list since
    PreplayFacet::OnNavigatedTo(mode, page);
}

void VideoPreplayFacet::Update() {
    PreplayFacet::Update();
    const auto item = Item();
    const bool isLoaded = Data().IsDataLoaded();
    play_->SetEnabled(isLoaded);
    play_->SetText(Video().IsPlayable() ? QObject::tr("Play") : ExplainAbsence(*item).label);
    play_->SetGlyph(Video().IsPlayable() ? "play-fill" : "exclamation-triangle");
    if (trailer_) trailer_->SetHidden(!item || item->Get("primaryExtraKey").isEmpty());
    const auto& account = TavuServerManager::Current()->MyTavuAccount();
    queue_->SetEnabled(isLoaded);
    const bool isInWatchLater = item && item->IsMyTavuItem() && !item->IsRecommendedItem();
    queue_->SetHidden(!item || !item->CanQueue() || isInWatchLater || item->Get("url").isEmpty() ||
                      !account.IsSignedIn() || !account.MaySeeOnlineContent());
    rate_->SetHidden(!item || !item->CanRate());
    recommend_->SetHidden(!item || !item->CanRecommend() || account.isRestricted);
    recommend_->SetEnabled(account.IsSignedIn());
    versions_->SetHidden(!Video().IsPlayable() || Video().Versions().size() < 2);
    const auto& list = *Data().PlayQueue();
    playlist_->SetHidden(!list.IsAddToUpNextVisible() || !list.CanChildrenBeAddedToPlaylist());
}

void VideoPreplayFacet::Play() {
    if (!Data().IsDataLoaded()) return;
    if (!Video().IsPlayable())
        return LogExceptionIfFaulted(ShowSimpleDialogAsync(
            QObject::tr("Media unavailable"), ExplainAbsence(*Item()).explanation, UntilNextPlayRequest()));
    LogExceptionIfFaulted(
        PlayMediaAsync(page_, {.container = Video().Container(), .selectedItem = Item(), .origin = origin}));
}

Async::Task<> VideoPreplayFacet::ResumeAsync() {
    if (!Data().IsDataLoaded() || !Video().IsPlayable() || !Video().ItemProgress()->IsResumable()) co_return;
    const auto life = page_.KeepAlive();
    const auto item = Item();
    const auto offset = co_await FindResumeOffsetAsync(item, page_.PageScope().Token());
    co_await PlayMediaAsync(
        page_, {.container = Video().Container(), .selectedItem = item, .origin = origin, .offset = offset});
}

Async::Task<> VideoPreplayFacet::ForceDirectPlayAsync() {
    if (!Data().IsDataLoaded() || !Video().IsPlayable()) co_return;
    const VideoPageSingleItemNavigationParams video{.item = Item(),
                                                    .playbackOrigin = origin,
                                                    .viewOffset = 0ms,
                                                    .forceMediaDecision = ForceMediaDecision::DirectPlay};
    co_await page_.NavigateSafelyAsync(NavigationPage::VideoPlayerPage, video);
}

Async::Task<> VideoPreplayFacet::PlayPrimaryExtraAsync() {
    const auto item = Item();
    const QString key = item ? item->Get("primaryExtraKey") : QString();
    if (!trailer_ || key.isEmpty()) co_return;
    co_await PlayVideoAtAsync(page_, item, key, origin);
}

void VideoPreplayFacet::OpenVersions(const QRectF& button) {
    TavuMenuFlyout::Commands lines;
    for (const auto& version : Video().Versions()) {
        const auto line = Async::Make<Command>("version", version.title);
        QObject::connect(line.get(), &Command::triggered, &page_,
                         [this, version] { LogExceptionIfFaulted(PlayVersionAsync(version)); });
        lines.push_back(line);
    }
    page_.OpenFlyout(std::move(lines), button);
}

Async::Task<> VideoPreplayFacet::PlayVersionAsync(VideoPreplayPageDataSource::Version version) {
    if (!Video().IsPlayable()) co_return;
    const auto life = page_.KeepAlive();
    auto container = Video().Container();
    if (version.item != Item() && IsLocallySyncedItem(*version.item)) {
        QString failure;
        try {
            container = co_await GetSyncedContainerAsync(version.item);
        } catch (const TavuException&) {
            failure = FailureText();
            page_.Trace().Failed("retrieving synced container");
        }
        if (!failure.isEmpty())
            co_return co_await ShowSimpleDialogAsync(
                QObject::tr("Error"), QObject::tr("Cannot play video: %1").arg(failure), UntilNextPlayRequest());
    }
    co_await PlayMediaAsync(page_, {.container = container,
                                    .selectedItem = version.item,
                                    .origin = origin,
                                    .mediaIndex = GetMediaIndex(*version.media)});
}

void VideoPreplayFacet::OpenRatings(const QRectF& button) {
    if (!Item()) return;
    const auto present = Item()->Get<std::optional<double>>("userRating");
    TavuMenuFlyout::Commands lines;
    const auto add = [&](const char* name, const QString& text, std::optional<double> rating) {
        const auto line = Async::Make<Command>(name, text);
        line->SetToggled(rating && present == rating);
        QObject::connect(line.get(), &Command::triggered, &page_,
                         [this, rating] { LogExceptionIfFaulted(TryAsync(RateAsync(Item(), rating))); });
        lines.push_back(line);
        return line;
    };
    for (int stars = mostStars; stars > 0; --stars)
        add("stars", QString(stars, QChar(0x2605)) + QString(mostStars - stars, QChar(0x2606)), 2 * stars)
            ->SetToolTip(QObject::tr("Rating: %1%").arg(100 * stars / mostStars));
    add("clearRating", QObject::tr("Clear rating"), {});
    page_.OpenFlyout(std::move(lines), button);
}

Async::Task<> VideoPreplayFacet::QueueAsync() {
    if (!queue_->IsEnabled() || queue_->IsHidden()) co_return;
    if (std::exchange(isQueueing_, true)) co_return;  // two requests would add it to the list twice
    const auto end = qScopeGuard([this] { isQueueing_ = false; });
    co_await TryAsync(AddToWatchLaterAsync(Item()));
}

/// The service would add a video again that is in the list already.
Async::Task<> VideoPreplayFacet::AddToWatchLaterAsync(std::shared_ptr<TavuItem> item) {
    if (const QString url = item->Get("url"); url != queuedUrl_) {
        const QString accessToken = TavuServerManager::Current()->MyTavuAccount().accessToken;
        co_await MyTavuQueueClient(Timeouts::QueueMyTavuItem).QueueAsync(item, accessToken);
        queuedUrl_ = url;
        auto* events = EventManager::Current();
        emit events->itemQueued(item);
    }
    Toast::Show({.content = QObject::tr("Added to Watch Later")});  // without feedback the user would press again
}

}  // namespace Tavu
