#include "VideoMediaControls.h"

#include "VideoPlayerFacet.h"

#include <App/Pictures/TranscodedImageSource.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Folders.h>

#include <QDir>
#include <QUuid>

namespace Tavu {

using namespace TavuNet;

namespace {

using Playing = Platform::MediaControls::Playing;

constexpr QSize artSize(512, 512);

/// There is no timeline between two videos, but people may still go on from the widget.
Playing::Status ToStatus(const std::optional<TimelineData>& timeline) {
    switch (timeline ? timeline->playState.value_or(TimelineState::Stopped) : TimelineState::Stopped) {
        case TimelineState::Playing:
        case TimelineState::Buffering: return Playing::Status::Playing;
        case TimelineState::Paused: return Playing::Status::Paused;
        default: return Playing::Status::Stopped;
    }
}

/// The picture in a file for other programs, whom its address would tell the user's token. They keep pictures by their
/// names, so each has another; the one before goes. Empty when that fails.
QString WriteArt(const QImage& picture) {
    QDir folder(Platform::CacheFolder() + "/NowPlaying");
    folder.removeRecursively();
    if (picture.isNull() || !folder.mkpath(".")) return {};
    const QString file = folder.filePath(QUuid::createUuid().toString(QUuid::WithoutBraces) + ".png");
    return picture.save(file) ? file : QString();
}

}  // namespace

void VideoMediaControls::OnNavigatedTo(NavigationMode, IPageBase& page) {
    const auto player = page.GetFacet<VideoPlayerFacet>();
    QObject::connect(player.get(), &VideoPlayerFacet::changed, page.PageScope().Context(),
                     [this, player = player.get(), &page] { Show(*player, page); });
}

void VideoMediaControls::OnNavigatedFrom(NavigationMode, IPageBase&) {
    BringArt({});
    playing_ = {};
    if (auto* desktop = Platform::MediaControls::Current()) desktop->Clear();
}

void VideoMediaControls::Show(const VideoPlayerFacet& player, const IPageBase& page) {
    const TavuItem& item = *qobject_cast<VideoPlayerPageDataSource*>(page.UntypedDataSource())->GetItem();
    BringArt(ToTranscodedImageSource(item).Key());
    const bool isEpisode = item.IsEpisodeItem();
    playing_.title = isEpisode ? item.Get("grandparentTitle") : item.GetTitle();
    playing_.subtitle = isEpisode ? item.GetTitle() : QString();
    playing_.status = ToStatus(player.GetMediaTimelineData(TimelineDataTarget::Controller));
    playing_.canSkipNext = player.CanSkipNext();
    playing_.canSkipPrevious = player.CanSkipPrevious();
    ShowOnDesktop();
}

/// Another picture takes the place of the present one, or none for an empty `source`.
void VideoMediaControls::BringArt(const QString& source) {
    if (art_.source == source) return;
    GiveUpArt();
    writing_.End();
    playing_.artFile.clear();
    art_ = {.source = source, .size = artSize, .fit = PhotoFit::Within};
    auto* pictures = PictureStore::Current();  // goes with the window, maybe before the last page
    if (pictures && !source.isEmpty()) pictures->Bring(art_, *this);
}

void VideoMediaControls::GiveUpArt() {
    auto* pictures = PictureStore::Current();
    if (pictures && !art_.source.isEmpty()) pictures->GiveUp(art_, *this);
}

void VideoMediaControls::OnPictureArrived(const QImage& picture) {
    LogExceptionIfFaulted(ShowArtAsync(picture, writing_.Begin()));
}

Async::Task<> VideoMediaControls::ShowArtAsync(QImage picture, std::stop_token token) {
    const QString file = co_await Async::RunInBackground([picture] { return WriteArt(picture); });
    Async::ThrowIfCanceled(token);
    playing_.artFile = file;
    ShowOnDesktop();
}

void VideoMediaControls::ShowOnDesktop() const {
    if (auto* desktop = Platform::MediaControls::Current()) desktop->Show(playing_);  // goes with the window
}

}  // namespace Tavu
