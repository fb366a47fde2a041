#pragma once

#include <Async/Scope.h>
#include <Foundation/OtherPlayers/RemotePlayer.h>
#include <Foundation/Pages/PlayerOrder.h>
#include <Foundation/PlayQueues/PlayQueue.h>
#include <Foundation/Playback/HeardVolume.h>

namespace Tavu {

class ProgressBarScope;

/// Controls one kind of media on the player that the user has selected: sends commands, and has the state that the
/// player reports.
///
/// Commands are numbered, and each timeline names the last command that the player has carried out. Timelines from
/// before the user's last command describe an old state, and would undo the change on the screen. Main thread only.
class RemotePlayback : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;
    using Control = TavuNet::PlayerControl;

    /// A player has to be selected.
    explicit RemotePlayback(TavuNet::MediaType type);
    ~RemotePlayback() override;
    /// To be called before the owner releases this object. The last commands still go to the player, and keep the
    /// object alive meanwhile, but it emits no more signals.
    void End() { disconnect(); }

    const RemotePlayer& Player() const { return client_->GetPlayer(); }

    // The state that the player has reported.

    /// Empty before the first timeline.
    const TavuNet::TimelineData& Timeline() const { return timeline_; }
    bool IsPlaying() const { return Tavu::IsPlaying(timeline_.playState.value_or(TavuNet::TimelineState::Stopped)); }
    /// Whether this device has sent the player what it plays.
    bool HasSentMedia() const { return hasSentMedia_; }
    /// Whether the player was told to play something, and has not reported on that yet.
    bool IsStarting() const { return !isUpToDate_ && !timeline_.playState; }
    /// The commands that the player accepts at the moment.
    TavuNet::PlayerControllable Controllable() const { return controllable_; }
    bool Can(Control control) const { return controllable_.testFlag(control); }
    /// Whether the player has carried out the last command.
    bool IsUpToDate() const { return isUpToDate_; }
    double Volume() const { return timeline_.volume.value_or(1); }
    bool IsMuted() const { return Volume() <= 0; }
    /// What went wrong, for the user; empty when all is well.
    const QString& Failure() const { return failure_; }

    // Commands. A command that the player does not accept at the moment is not sent. Each task ends when the player has
    // taken the command, and never fails: see `Failure`.

    /// An order for which players have no command fails.
    Async::Task<> ObeyAsync(PlayerOrder::Any order) {
        return std::visit([this](const auto& each) { return Do(each); }, order);
    }
    Async::Task<> SetMutedAsync(bool isMuted);

    struct Start {
        std::shared_ptr<PlayQueue> queue;  ///< null for the item alone
        PlayQueue::Item item;
        std::shared_ptr<TavuNet::TavuMedia> media = {};  ///< null for whichever version the player takes
        Time offset{};
        QString failure;  ///< what the user is told when it does not begin
    };
    /// Replaces what the player plays. A player that cannot play this is disconnected: see
    /// `PlayerSubscriptionManager::GiveUpAsync`.
    Async::Task<> PlayMediaAsync(Start start);

signals:
    /// The state has changed.
    void changed();
    void failureChanged();

private:
    using Command = std::function<Async::Task<>(TavuNet::RemoteControlClient&, qint64 commandId)>;

    Async::Task<> Do(const PlayerOrder::Play&) { return SendAsync("play", Control::PlayPause); }
    Async::Task<> Do(const PlayerOrder::Pause&) { return SendAsync("pause", Control::PlayPause); }
    Async::Task<> Do(const PlayerOrder::TogglePlayPause&) {
        return IsPlaying() ? Do(PlayerOrder::Pause()) : Do(PlayerOrder::Play());
    }
    Async::Task<> Do(const PlayerOrder::Stop&) { return SendAsync("stop", Control::Stop); }
    Async::Task<> Do(const PlayerOrder::SkipNext&) { return SendAsync("skipNext", Control::SkipNext); }
    Async::Task<> Do(const PlayerOrder::SkipPrevious&) { return SendAsync("skipPrevious", Control::SkipPrevious); }
    Async::Task<> Do(const PlayerOrder::StepForward&) { return SendAsync("stepForward", Control::StepForward); }
    Async::Task<> Do(const PlayerOrder::StepBack&) { return SendAsync("stepBack", Control::StepBack); }
    Async::Task<> Do(const PlayerOrder::FastForward&) { return Refuse(); }
    Async::Task<> Do(const PlayerOrder::Rewind&) { return Refuse(); }
    Async::Task<> Do(const PlayerOrder::SkipTo& order);
    Async::Task<> Do(const PlayerOrder::SeekTo& order);
    Async::Task<> Do(const PlayerOrder::SetVolume& order) { return SetVolumeAsync(order.level); }
    Async::Task<> Do(const PlayerOrder::SetShuffle& order);
    Async::Task<> Do(const PlayerOrder::SetRepeat& order);
    Async::Task<> Do(const PlayerOrder::SetStreams&) { return Refuse(); }
    static Async::Task<> Refuse();

    Async::Task<> SendAsync(const char* command, Control needed);
    Async::Task<> SendAsync(QString name, TavuNet::PlayerControllable needed, Command command);
    /// While the user moves the slider, the player does not get every value: after each answer it gets the latest one.
    Async::Task<> SetVolumeAsync(double volume);
    /// Remembers the volume to which the player returns when it is unmuted.
    void SaveVolume();
    qint64 BeginCommand();
    void OnTimelineReceived(const TavuNet::TimelineDataContainer& timelines);
    void SetFailure(const QString& failure);
    void ShowBusy(std::chrono::seconds limit);
    Async::Task<> EndBusyAsync(std::chrono::seconds limit, std::stop_token token);

    const TavuNet::MediaType type_;
    const std::shared_ptr<TavuNet::RemoteControlClient> client_;
    TavuNet::TimelineData timeline_;
    TavuNet::PlayerControllable controllable_;
    QString failure_;
    bool isAboutQueue_ = false;  ///< `failure_` says that the player's queue cannot be loaded
    /// The command that started the present media, as far as this device knows. The greatest number until the player
    /// gets that command: what it reports meanwhile is about something else.
    qint64 firstCommandId_;
    qint64 lastCommandId_;
    bool hasSentMedia_ = false;
    Async::Latest start_{{}};  ///< goes on when the owner lets go
    bool isUpToDate_ = true;
    // The user has just changed the position or the volume. Even the first timeline after the command may still have
    // the old value.
    bool isSeeking_ = false;
    bool isVolumeChosen_ = false;
    std::optional<double> nextVolume_;
    HeardVolume heard_;
    bool isSettingVolume_ = false;
    std::unique_ptr<ProgressBarScope> busy_;  ///< until the player answers
    Async::Latest busyLimit_{Token()};
};

}  // namespace Tavu
