#include "PhotoGalleryPage.h"

#include "PhotoFile.h"

#include <App/Pages/NavigationHelper.h>
#include <App/Pages/NavigationObjects.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/Players/PlayersCommand.h>
#include <App/Views/Video/VideoPlayerPage.h>
#include <App/Window/InputMode.h>
#include <App/Window/WindowState.h>
#include <Foundation/Player/TimelineSenderManager.h>
#include <Foundation/RemoteControl/TimelineMatching.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QDir>
#include <QKeyEvent>
#include <QScopeGuard>
#include <QStandardPaths>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

// TODO(players): while the user controls another player, the photos are shown there.
PhotoGalleryPage::PhotoGalleryPage() : players_(PlayersCommand::Make(*this)) {
    Wishes().SetMenuState(PageWishes::MenuState::Hidden);
    Wishes().SetTitleBar(PageWishes::TitleBar::OnPage);
}

MetricsRecord PhotoGalleryPage::GetMetricsPageProperties() const {
    return {{"page", "player"}, {"type", ToMetricsType(MetadataType::Photo)}, {"mode", "browse"}};
}

void PhotoGalleryPage::RegisterPageScope(Async::Scope& scope) {
    SuspendResumePage::RegisterPageScope(scope);
    connect(&DataSource(), &PhotoGalleryPageDataSource::photoChanged, scope.Context(), [this] { OnPhotoChanged(); });
}

void PhotoGalleryPage::OnNavigatedTo(NavigationMode mode) {
    SuspendResumePage::OnNavigatedTo(mode);
    display_.emplace();
    Interact();
}

void PhotoGalleryPage::OnNavigatedFrom(NavigationMode mode) {
    SuspendResumePage::OnNavigatedFrom(mode);
    CloseVideo();
    rest_.End();
    timeline_.reset();
    display_.reset();
}

void PhotoGalleryPage::OnLoadedState() {
    SuspendResumePage::OnLoadedState();
    Interact();
}

void PhotoGalleryPage::OnPhotoChanged() {
    auto* sender = TimelineSenderManager::Current();
    const auto photo = DataSource().GetSelectedItem();
    if (!timeline_) timeline_ = sender->AddContext(photo);
    LogExceptionIfFaulted(sender->TrySendTimelineAsync(TimelineSenderManager::Force::No, PageScope().Token()));
    CloseVideo();
    if (!DataSource().IsPlaying()) Interact();
    else PlayVideo();
}

std::optional<TimelineData> PhotoGalleryPage::GetMediaTimelineData(TimelineDataTargets targets) {
    const PhotoGalleryPageDataSource& data = DataSource();
    if (!data.IsDataLoaded()) return {};
    const auto item = data.GetSelectedItem();
    if (data.IsVideoSelected()) {
        auto* video = GetVideoPage();
        auto timeline = video ? video->GetMediaTimelineData(targets) : std::nullopt;
        if (!timeline) {
            timeline = TimelineData::FromItem(item);
            timeline->playState = TimelineState::Paused;
            timeline->controllable = PlayerControl::PlayPause;
        }
        timeline->type = MediaType::Photo;
        timeline->itemType = MediaType::Video;
        return timeline;
    }
    auto timeline = TimelineData::FromItem(item);
    timeline.type = timeline.itemType = MediaType::Photo;
    timeline.playState = data.IsPlaying() ? TimelineState::Playing : TimelineState::Paused;
    timeline.controllable = PlayerControllable();
    if (targets != TimelineDataTarget::Controller) return timeline;
    *timeline.controllable |= PlayerControl::Stop;
    if (data.CanSkipPrevious()) *timeline.controllable |= PlayerControl::SkipPrevious;
    if (data.CanSkipNext()) *timeline.controllable |= PlayerControl::SkipNext;
    if (data.GetPlayQueue()) {
        *timeline.controllable |= PlayerControl::PlayPause;
        SetPlayQueueData(timeline, *data.GetPlayQueue());
    }
    return timeline;
}

// The controls.

void PhotoGalleryPage::SetInteractive(bool isInteractive) {
    Wishes().SetTitleBar(isInteractive ? PageWishes::TitleBar::OnPage : PageWishes::TitleBar::Away);
    SetProperty(isInteractive_, isInteractive, &PhotoGalleryPage::isInteractiveChanged);
}

void PhotoGalleryPage::Interact() {
    SetInteractive(true);
    LogExceptionIfFaulted(HideLaterAsync(rest_.Begin()));
}

void PhotoGalleryPage::HideControls() {
    rest_.End();
    SetInteractive(false);
}

Async::Task<> PhotoGalleryPage::HideLaterAsync(std::stop_token token) {
    do co_await Async::Clock::Current().DelayAsync(AutoHideInterval, token);
    while (IsPopupOpen());  // it hangs at one of them
    SetInteractive(false);
}

bool PhotoGalleryPage::OnAcceleratorKeyActivated(const QKeyEvent& event) {
    if (event.type() == QEvent::KeyPress) Interact();
    auto* video = GetVideoPage();
    return video && video->OnAcceleratorKeyActivated(event);
}

/// From the clip back to the gallery; the first step back with a key leads out of the full screen.
bool PhotoGalleryPage::OnBackPress() {
    if (auto* video = GetVideoPage()) return video->OnBackPress();
    const bool isKey = InputMode::LastInteraction() == TavuMetricsUserInteractionMode::Key;
    if (isKey && WindowState::SetFullScreenMode(false)) return true;
    return WindowState::CloseMenus() || SuspendResumePage::OnBackPress();
}

// Clips.

VideoPlayerPage* PhotoGalleryPage::GetVideoPage() const {
    return videoFrame_ ? dynamic_cast<VideoPlayerPage*>(videoFrame_->CurrentPage()) : nullptr;
}

void PhotoGalleryPage::OpenVideo(std::optional<std::chrono::milliseconds> offset) {
    if (videoFrame_ || !DataSource().IsVideoSelected()) return;
    auto* data = &DataSource();
    const VideoPlayerOptions options{
        .hasPostPlay = false,
        .hasPlayQueueButton = false,
        .skipPrevious = {{[data] { return data->CanSkipPrevious(); }, [data] { data->MovePrev(); }}},
        .skipNext = {{[data] { return data->CanSkipNext(); }, [data] { data->MoveNext(); }}},
        .onEnded =
            [this, data] {
                CloseVideo();
                data->SkipNextIfPlayingSlideshow();
            },
        .item = data->GetSelectedItem()};
    const auto frame = Async::Make<PageFrame>(PageFrame::Role::Other);
    frame->Navigate(*NavigationHelper::ToPageType("BlankPage"));
    const QString parameter = NavigationObjects::Checkin(PlayQueuePageNavigationParams{
        .queue = data->GetPlayQueue(),
        .playbackOrigin = data->PlaybackOrigin(),
        .viewOffset = offset.value_or(0ms),
        .video = options,
    });
    frame->Navigate(*NavigationHelper::ToPageType(NavigationPage::VideoPlayerPage), parameter);
    connect(frame.get(), &PageFrame::navigated, this, &PhotoGalleryPage::CloseVideo);  // the user went back
    SetProperty(videoFrame_, frame, &PhotoGalleryPage::videoFrameChanged);
}

void PhotoGalleryPage::CloseVideo() {
    const auto frame = std::exchange(videoFrame_, nullptr);
    if (!frame) return;
    frame->disconnect(this);
    frame->GoBackForGood();
    emit videoFrameChanged();
    Async::Home::Current().Post([frame] {});  // the page of the clip may be the one that asked for it
    if (!DataSource().IsPlaying()) Interact();
}

// The buttons.

void PhotoGalleryPage::ShowRelatedPhotos() {
    LogExceptionIfFaulted(NavigateSafelyAsync(NavigationPage::PhotoTagsPage, DataSource().GetSelectedItem()));
}

void PhotoGalleryPage::OpenShareMenu(const QRectF& button) {
    OpenFlyout(MakePhotoShareMenu(*this, DataSource().GetSelectedItem()), button);
}

QUrl PhotoGalleryPage::SuggestedFile() const {
    const auto photo = DataSource().GetSelectedItem();
    const QString pictures = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);
    const QDir folder(QFileInfo::exists(pictures) ? pictures : QDir::homePath());
    return photo ? QUrl::fromLocalFile(folder.filePath(SuggestFileName(*photo))) : QUrl();
}

void PhotoGalleryPage::Save(const QUrl& file) { LogExceptionIfFaulted(SaveAsync(file.toLocalFile())); }

Async::Task<> PhotoGalleryPage::SaveAsync(QString path) {
    const auto photo = DataSource().GetSelectedItem();
    if (!photo || isSaving_) co_return;
    SetProperty(isSaving_, true, &PhotoGalleryPage::isSavingChanged);
    const auto end = qScopeGuard([this] { SetProperty(isSaving_, false, &PhotoGalleryPage::isSavingChanged); });
    const ProgressBarScope busy(this);
    QString message;
    try {
        co_return co_await SavePhotoAsync(photo, path, Token());
    } catch (const std::exception& failure) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        message = failure.what();
        TavuTrace::Error("[{0}] - {1} saving a photo: {2}", ClassName(),
                         GetInnerExceptionChainText(std::current_exception()), message);
    }
    co_await ShowSimpleDialogAsync(tr("The photo was not saved"), message);
}

}  // namespace Tavu
