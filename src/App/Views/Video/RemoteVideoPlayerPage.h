#pragma once

#include "RemoteVideoPlayerInteractiveViewModel.h"

#include <App/Controls/Command.h>
#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// A video that plays on the player which the user controls: its picture, and the controls. Opened with what is to be
/// played there, or with that player's timelines, to join. Goes when the video is over.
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

    Q_INVOKABLE bool OnBackPress() override;
    void OnNavigatedFrom(NavigationMode mode) override;
    void OnLoadedState() override;
    void OnResumedState() override;

    /// Above its button: `place` is where its lower right corner comes to be in the window.
    Q_INVOKABLE void OpenPlayQueue(QPointF place);

private:
    VideoControls* Controls() const { return controls_.get(); }
    Command* Players() const { return players_.get(); }
    Async::Task<> StartAsync(std::stop_token visit);

    const std::shared_ptr<RemoteVideoPlayerInteractiveViewModel> controls_;
    const std::shared_ptr<Command> players_;
};

}  // namespace Tavu
