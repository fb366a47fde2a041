#include "RemoteVideoPlayerPage.h"

#include <App/Views/PlayQueues/PlayQueuePopup.h>
#include <App/Views/Players/PlayersCommand.h>
#include <App/Window/WindowState.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

RemoteVideoPlayerPage::RemoteVideoPlayerPage()
    : controls_(Async::Make<RemoteVideoPlayerInteractiveViewModel>()), players_(PlayersCommand::Make(*this)) {
    Chrome().SetMenuState(PageChrome::MenuState::Hidden);
    Chrome().SetTitleBar(PageChrome::TitleBar::OnPage);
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
    co_await Async::Enter{Async::Home::Main()};  // a page cannot be left while the navigation to it is still going on
    Async::ThrowIfCanceled(visit);
    if (!PlayerSubscriptionManager::Current()->Player()) co_return GoBack();
    controls_->Start(std::shared_ptr<VideoPlayerPageDataSource>(DataSource().KeepAlive(), &DataSource()));
}

void RemoteVideoPlayerPage::OnNavigatedFrom(NavigationMode mode) {
    SuspendResumePage::OnNavigatedFrom(mode);
    controls_->Hide();
    if (mode == NavigationMode::Back) controls_->End();
}

/// While the user is asked whether to continue here, nobody knows what the player does.
void RemoteVideoPlayerPage::OnSelectedPlayerChanged(const EventManager::Player& oldPlayer,
                                                    const EventManager::Player& newPlayer) {
    SuspendResumePage::OnSelectedPlayerChanged(oldPlayer, newPlayer);
    if (newPlayer) return;
    controls_->Hide();
    controls_->End();
    controls_->OnPropertiesChanged();
    DataSource().SetModelessMessage(nullptr);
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

}  // namespace Tavu
