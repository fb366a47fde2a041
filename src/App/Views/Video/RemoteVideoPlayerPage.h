#pragma once

#include "RemoteVideoPlayerInteractiveViewModel.h"

#include <App/Controls/Command.h>
#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// The page of a video on the player that the user controls: a still picture and the controls. Its parameter is either
/// what to play there, or the timelines of the player, to join what it already plays. The page closes when the video
/// has ended.
class RemoteVideoPlayerPage : public SuspendResumePage<VideoPlayerPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")
    Q_PROPERTY(Tavu::VideoControls* controls READ Controls CONSTANT)
    Q_PROPERTY(Tavu::Command* players READ Players CONSTANT)

public:
    static constexpr auto Name = NavigationPage::RemoteVideoPlayerPage;

    RemoteVideoPlayerPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override;

    OrderRules Rules() const override { return PageOrders::videoElsewhere; }
    Async::Task<> ObeyItselfAsync(PlayerOrder::Any order) override { return controls_->ObeyAsync(std::move(order)); }
    PlayQueuePageNavigationParams GetPlaying() const override { return DataSource().GetPlaying(); }

    void OnSelectedPlayerChanged(const EventManager::Player& oldPlayer, const EventManager::Player& newPlayer) override;
    bool OnBackPress() override;
    void OnNavigatedFrom(NavigationMode mode) override;
    void OnLoadedState() override;
    void OnResumedState() override;

    /// `place` is the lower right corner of the popup, in window coordinates.
    Q_INVOKABLE void OpenPlayQueue(QPointF place);

private:
    VideoControls* Controls() const { return controls_.get(); }
    Command* Players() const { return players_.get(); }
    Async::Task<> StartAsync(std::stop_token visit);

    const std::shared_ptr<RemoteVideoPlayerInteractiveViewModel> controls_;
    const std::shared_ptr<Command> players_;
};

}  // namespace Tavu
