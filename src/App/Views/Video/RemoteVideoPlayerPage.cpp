#include "RemoteVideoPlayerPage.h"

#include <App/Views/PlayQueues/PlayQueuePopup.h>
#include <App/Views/Players/HandOver.h>
#include <App/Views/Players/PlayersCommand.h>
#include <App/Window/WindowState.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/RemoteControl/PlayerSubscriptionManager.h>
#include <Net/Model/ItemQueries.h>
#include <Net/RemoteControl/RemoteControlError.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

RemoteVideoPlayerPage::RemoteVideoPlayerPage()
    : controls_(Async::Make<RemoteVideoPlayerInteractiveViewModel>()), players_(PlayersCommand::Make(*this)) {
    Wishes().SetMenuState(PageWishes::MenuState::Hidden);
    Wishes().SetTitleBar(PageWishes::TitleBar::OnPage);
    connect(controls_.get(), &RemoteVideoPlayerInteractiveViewModel::ended, this, [this] {
        if (IsInPage()) GoBack();
    });
}

MetricsRecord RemoteVideoPlayerPage::GetMetricsPageProperties() const {
    const auto& item = DataSource().GetItem();
    return {{"page", "player"}, {"type", item ? ToMetricsType(*item) : QString()}, {"mode", "remote"}};
}

// The visit.

void RemoteVideoPlayerPage::OnLoadedState() {
    SuspendResumePage::OnLoadedState();
    LogExceptionIfFaulted(StartAsync(PageScope().Token()));
}

void RemoteVideoPlayerPage::OnResumedState() {
    SuspendResumePage::OnResumedState();
    LogExceptionIfFaulted(StartAsync(PageScope().Token()));
}

Async::Task<> RemoteVideoPlayerPage::StartAsync(std::stop_token visit) {
    co_await Async::Enter{Async::Home::Main()};  // nobody leaves a page while he comes to it
    Async::ThrowIfCanceled(visit);
    if (!PlayerSubscriptionManager::Current()->Player()) co_return GoBack();
    controls_->Start(std::shared_ptr<VideoPlayerPageDataSource>(DataSource().KeepAlive(), &DataSource()));
}

void RemoteVideoPlayerPage::OnNavigatedFrom(NavigationMode mode) {
    SuspendResumePage::OnNavigatedFrom(mode);
    controls_->Hide();
    if (mode == NavigationMode::Back) controls_->End();
}

void RemoteVideoPlayerPage::OnSelectedPlayerChanged(const EventManager::Player& oldPlayer,
                                                    const EventManager::Player& newPlayer,
                                                    const Async::Deferral& deferral) {
    SuspendResumePage::OnSelectedPlayerChanged(oldPlayer, newPlayer, deferral);
    const VideoPlayerPageDataSource& data = DataSource();
    if (!oldPlayer || PageNavigation::Current() != this) return;  // a clip goes with the photos around it
    if (newPlayer || !data.GetPlayQueue()) return GoBack();       // its buttons would reach nobody
    LogExceptionIfFaulted(GoOnHereAsync(
        *this, oldPlayer,
        {.queue = data.GetPlayQueue(), .mediaIndex = data.MediaIndex(), .viewOffset = data.initialPosition}, deferral));
}

void RemoteVideoPlayerPage::OpenPlayQueue(QPointF place) {
    const auto popup = Async::Make<PlayQueuePopup>(*this);
    popup->buttonOriginPoint = place;
    popup->verticalPosition = ModalDialogBase::VerticalPosition::AboveButton;
    popup->horizontalPosition = ModalDialogBase::HorizontalPosition::LeftOfButton;
    connect(controls_.get(), &RemoteVideoPlayerInteractiveViewModel::propertiesChanged, popup.get(),
            [list = popup->List()] { list->Follow(); });
    LogExceptionIfFaulted(popup->ShowAsync(PageScope().Token()));
}

bool RemoteVideoPlayerPage::OnBackPress() { return WindowState::TakeStepBack() || SuspendResumePage::OnBackPress(); }

// What controllers and media keys want.

Async::Task<> RemoteVideoPlayerPage::PlayAsync(PlayerType type, QString origin) {
    return Includes(type, MediaType::Video) ? controls_->PlayAsync() : PageBase::PlayAsync(type, std::move(origin));
}

Async::Task<> RemoteVideoPlayerPage::TogglePlayPauseAsync() { return controls_->TogglePlayPauseAsync(); }

Async::Task<> RemoteVideoPlayerPage::SkipNextAsync(PlayerType type) {
    return Includes(type, MediaType::Video) ? controls_->SkipNextAsync() : PageBase::SkipNextAsync(type);
}

Async::Task<> RemoteVideoPlayerPage::SkipPreviousAsync(PlayerType type) {
    return Includes(type, MediaType::Video) ? controls_->SkipPreviousAsync() : PageBase::SkipPreviousAsync(type);
}

/// The page is left first, and with it goes what knows the player.
Async::Task<> RemoteVideoPlayerPage::StopAsync(PlayerType type) {
    if (!Includes(type, MediaType::Video)) co_return co_await PageBase::StopAsync(type);
    const auto playback = controls_->Playback();
    GoBack();
    if (playback) co_await playback->StopAsync();
}

Async::Task<> RemoteVideoPlayerPage::PauseAsync(PlayerType type) {
    if (!Includes(type, MediaType::Video)) co_return co_await PageBase::PauseAsync(type);
    if (const auto playback = controls_->Playback()) co_await playback->PauseAsync();
}

Async::Task<> RemoteVideoPlayerPage::StepForwardAsync(PlayerType type) {
    if (!Includes(type, MediaType::Video)) co_return co_await PageBase::StepForwardAsync(type);
    if (const auto playback = controls_->Playback()) co_await playback->StepForwardAsync();
}

Async::Task<> RemoteVideoPlayerPage::StepBackAsync(PlayerType type) {
    if (!Includes(type, MediaType::Video)) co_return co_await PageBase::StepBackAsync(type);
    if (const auto playback = controls_->Playback()) co_await playback->StepBackAsync();
}

Async::Task<> RemoteVideoPlayerPage::SeekToAsync(Time offset, PlayerType type) {
    if (!Includes(type, MediaType::Video)) co_return co_await PageBase::SeekToAsync(offset, type);
    if (const auto playback = controls_->Playback()) co_await playback->SeekToAsync(offset);
}

Async::Task<> RemoteVideoPlayerPage::SetVolumeAsync(double level, PlayerType type) {
    if (!Includes(type, MediaType::Video)) co_return co_await PageBase::SetVolumeAsync(level, type);
    if (const auto playback = controls_->Playback()) co_await playback->SetVolumeAsync(level);
}

Async::Task<> RemoteVideoPlayerPage::FastForwardAsync() {
    throw TavuErrorException(ToError(RemoteControlError::CommandNotSupportedInThisState));
    co_return;
}

Async::Task<> RemoteVideoPlayerPage::RewindAsync() { return FastForwardAsync(); }

}  // namespace Tavu
