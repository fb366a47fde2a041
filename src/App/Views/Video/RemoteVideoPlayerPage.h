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

    // What controllers and media keys want. What is not for videos, the base carries out.

    Async::Task<> PlayAsync(PlayerType type, QString origin) override;
    Async::Task<> PauseAsync(PlayerType type) override;
    Async::Task<> TogglePlayPauseAsync() override;
    Async::Task<> StopAsync(PlayerType type) override;
    Async::Task<> SkipNextAsync(PlayerType type) override;
    Async::Task<> SkipPreviousAsync(PlayerType type) override;
    Async::Task<> StepForwardAsync(PlayerType type) override;
    Async::Task<> StepBackAsync(PlayerType type) override;
    Async::Task<> FastForwardAsync() override;
    Async::Task<> RewindAsync() override;
    Async::Task<> SeekToAsync(Time offset, PlayerType type) override;
    Async::Task<> SetVolumeAsync(double level, PlayerType type) override;

    Q_INVOKABLE bool OnBackPress() override;
    void OnNavigatedFrom(NavigationMode mode) override;
    void OnLoadedState() override;
    void OnResumedState() override;
    void OnSelectedPlayerChanged(const EventManager::Player& oldPlayer, const EventManager::Player& newPlayer,
                                 const Async::Deferral& deferral) override;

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
