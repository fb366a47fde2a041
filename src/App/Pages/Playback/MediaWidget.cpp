#include "MediaWidget.h"

#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/Playback/ArtFile.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QBuffer>
#include <QFile>

namespace Tavu {

using namespace TavuNet;

namespace {

using Playing = Platform::MediaControls::Playing;

constexpr QSize artSize(512, 512);

Playing::Status ToStatus(std::optional<TimelineState> state) {
    switch (state.value_or(TimelineState::Stopped)) {
        case TimelineState::Playing:
        case TimelineState::Buffering: return Playing::Status::Playing;
        case TimelineState::Paused: return Playing::Status::Paused;
        default: return Playing::Status::Stopped;
    }
}

QString WriteArt(const QImage& picture) {
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    picture.save(&file, "PNG");
    return WriteArtFile(QStringLiteral("NowPlaying"), file.data());
}

}  // namespace

MediaWidget::MediaWidget() {
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, &context_, [this] {
        if (!playing_.title.isEmpty()) ShowOnDesktop();
    });
}

void MediaWidget::Show(const TavuItem& item, const TimelineData& timeline, Skip skip) {
    BringArt(ToTranscodedImageSource(item).Key());
    type_ = timeline.type;
    const bool isEpisode = item.IsEpisodeItem();
    playing_.title = isEpisode ? item.Get("grandparentTitle") : item.GetTitle();
    playing_.subtitle = isEpisode            ? item.GetTitle()
                        : item.IsMusicItem() ? item.GetFirstOf({"originalTitle", "grandparentTitle"})
                                             : QString();
    playing_.album = item.IsMusicItem() ? item.Get("parentTitle") : QString();
    playing_.status = ToStatus(timeline.playState);
    // Of a film in several parts, the timeline is about the part that plays.
    playing_.duration = timeline.partIndex ? item.Duration() : timeline.duration.value_or(item.Duration());
    playing_.position = GetPositionInItem(item, timeline).value_or(std::chrono::milliseconds());
    playing_.isMoving = timeline.playState == TimelineState::Playing;
    playing_.measured = std::chrono::steady_clock::now();
    playing_.canSkipNext = skip.isNextPossible;
    playing_.canSkipPrevious = skip.isPreviousPossible;
    playing_.canSeek = timeline.controllable && timeline.controllable->testFlag(PlayerControl::SeekTo);
    playing_.volume = timeline.volume;
    ShowOnDesktop();
}

void MediaWidget::Clear() {
    BringArt({});
    playing_ = {};
    if (auto* desktop = Platform::MediaControls::Current()) desktop->Clear();
}

/// Requests another picture in place of the present one; an empty `source` only removes that.
void MediaWidget::BringArt(const QString& source) {
    if (art_.source == source) return;
    GiveUpArt();
    writing_.End();
    playing_.artFile.clear();
    art_ = {.source = source, .size = artSize, .fit = PhotoFit::Within};
    auto* pictures = PictureStore::Current();  // destroyed with the window, maybe before the last page
    if (pictures && !source.isEmpty()) pictures->Request(art_, *this);
}

/// Also deletes the file, so that the next user does not see what the last one watched.
void MediaWidget::GiveUpArt() {
    auto* pictures = PictureStore::Current();
    if (pictures && !art_.source.isEmpty()) pictures->GiveUp(art_, *this);
    if (!playing_.artFile.isEmpty())
        LogExceptionIfFaulted(Async::RunInBackground([file = playing_.artFile] { QFile::remove(file); }));
}

void MediaWidget::OnPictureArrived(const QImage& picture) {
    LogExceptionIfFaulted(ShowArtAsync(picture, writing_.Begin()));
}

Async::Task<> MediaWidget::ShowArtAsync(QImage picture, std::stop_token token) {
    const QString file = co_await Async::RunInBackground([picture, token] {
        const QString written = WriteArt(picture);
        if (token.stop_requested()) QFile::remove(written);  // nobody else would delete it
        return written;
    });
    Async::ThrowIfCanceled(token);
    playing_.artFile = file;
    ShowOnDesktop();
}

void MediaWidget::ShowOnDesktop() const {
    auto* desktop = Platform::MediaControls::Current();
    if (!desktop) return;  // destroyed with the window
    if (TavuServerManager::Current()->MyTavuAccount().isLocked) desktop->Clear();
    else desktop->Show(playing_);
    typeOnDesktop_ = type_;
}

}  // namespace Tavu
