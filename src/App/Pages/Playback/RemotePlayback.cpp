#include "RemotePlayback.h"

#include <App/Binding/ProgressBarScope.h>
#include <App/Popups/FailureText.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/RemotePlayQueueManager.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/RemoteControl/RemoteControlError.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QScopedValueRollback>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log playbackLog{"RemotePlayback"};

/// Players send a timeline every second. When none comes for this long after a command, the progress bar stops waiting
/// for it.
constexpr auto longestAnswer = 10s;
/// The same after a command to start something, for which the server of the media may have to wake up.
constexpr auto longestAnswerToStart = RemoteControlClient::LongestStart + 30s;

/// When no connection to the player works, it is disconnected.
void TestConnections(const RemotePlayer& player) {
    static_cast<void>(player->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive,
                                                      AppLifetimeStatus::Current()->CancellationToken()));
}

/// A player that is still starting does not answer, nor does one that is gone.
Async::Task<> TestConnectionsUnlessAnsweredAsync(RemotePlayer player, std::stop_token answered) {
    co_await Async::Clock::Current().DelayAsync(longestAnswer, answered);
    TestConnections(player);
}

/// The volume to restore when the player is no longer muted; null without a player.
std::optional<double>* FindSavedVolume(MediaType type) {
    auto* saved = PlayerSubscriptionManager::Current()->SavedVolumes();
    if (!saved) return nullptr;
    return type == MediaType::Music ? &saved->music : &saved->video;
}

}  // namespace

RemotePlayback::RemotePlayback(MediaType type)
    : type_(type), client_(CreateRemoteControlClient(PlayerSubscriptionManager::Current()->Player(), type)) {
    const auto& players = *PlayerSubscriptionManager::Current();
    const auto last = players.LastTimeline();
    firstCommandId_ = players.SubscriptionCommandId();
    // The subscription may just have been renewed. What the player reported before that still holds.
    if (last) firstCommandId_ = std::min(firstCommandId_, last->commandId.value_or(firstCommandId_));
    lastCommandId_ = firstCommandId_;
    if (last) OnTimelineReceived(*last);
    Platform::Listen(&players, &PlayerSubscriptionManager::timelineReceived, this, &RemotePlayback::OnTimelineReceived);
    Platform::Listen(
        &players, &PlayerSubscriptionManager::subscriptionFailed, this, [this](const std::exception_ptr& failure) {
            const QString text = type_ == MediaType::Music ? tr("Error: failed to connect to player: %1")
                                                           : tr("Error: failed to subscribe to player: %1");
            SetFailure(text.arg(FailureText(failure, Player()->name)));
        });
    connect(RemotePlayQueueManager::Current(), &RemotePlayQueueManager::mirroringFailed, this,
            [this](MediaType type, const std::exception_ptr& failure) {
                if (type != type_) return;
                SetFailure(tr("Error: content unavailable: %1").arg(FailureText(failure)));
                isAboutQueue_ = true;
            });
    connect(RemotePlayQueueManager::Current(), &PlayQueueManager::playQueueChanged, this, [this](MediaType type) {
        if (type == type_) SetFailure({});  // the server sends the queue again
    });
}

RemotePlayback::~RemotePlayback() = default;

void RemotePlayback::SetFailure(const QString& failure) {
    isAboutQueue_ = false;
    if (std::exchange(failure_, failure) != failure) emit failureChanged();
}

// Timelines of the player.

void RemotePlayback::OnTimelineReceived(const TimelineDataContainer& timelines) {
    const auto& told = timelines.GetTimeline(type_);
    const qint64 commandId = timelines.commandId.value_or(firstCommandId_);
    if (commandId < firstCommandId_) return;
    isUpToDate_ = timelines.commandId && commandId >= lastCommandId_;
    if (isUpToDate_) {
        busy_.reset();
        busyLimit_.End();
    }
    if (!told) return;
    // The buttons over a video follow the player also while it carries out a command.
    if (!isUpToDate_ && type_ != MediaType::Video) return;

    const TimelineData before = std::exchange(timeline_, *told);
    if (before.key == timeline_.key) {
        if (isSeeking_ || !timelines.commandId) timeline_.position = before.position;
        if (isVolumeChosen_ || !timelines.commandId) timeline_.volume = before.volume;
    }
    SaveVolume();  // also for when somebody else mutes the player
    if (isUpToDate_) isSeeking_ = isVolumeChosen_ = false;
    if (timeline_.controllable) controllable_ = *timeline_.controllable;
    if (isAboutQueue_ && timeline_.playState == TimelineState::Playing) {
        const auto queue = RemotePlayQueueManager::Current()->GetPlayQueue(type_);
        if (queue && FindEntry(*queue, timeline_)) SetFailure({});  // the queue that we have will do
    }
    emit changed();
}

// Commands.

qint64 RemotePlayback::BeginCommand() {
    ShowBusy(longestAnswer);
    isUpToDate_ = false;
    return lastCommandId_ = client_->GetNextCommandId();
}

void RemotePlayback::ShowBusy(std::chrono::seconds limit) {
    if (!busy_)
        busy_ = std::make_unique<ProgressBarScope>(dynamic_cast<IProgressBarControl*>(PageNavigation::Current()));
    LogExceptionIfFaulted(EndBusyAsync(limit, busyLimit_.Begin()));
}

Async::Task<> RemotePlayback::EndBusyAsync(std::chrono::seconds limit, std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(limit, token);
    busy_.reset();
}

Async::Task<> RemotePlayback::SendAsync(const char* command, Control needed) {
    return SendAsync(command, needed, [command](RemoteControlClient& client, qint64 commandId) {
        return client.SendPlaybackCommandAsync(command, commandId);
    });
}

Async::Task<> RemotePlayback::SendAsync(QString name, PlayerControllable needed, Command command) {
    if (!(controllable_ & needed)) co_return;
    const qint64 previous = lastCommandId_;
    const qint64 commandId = BeginCommand();
    try {
        co_await command(*client_, commandId);
        SetFailure({});
    } catch (const TavuException& failure) {
        playbackLog.Failed("sending {0} command", name);
        const QString reason = GetRefusalText(failure, FailureText(std::current_exception(), Player()->name));
        const bool isVolume = type_ != MediaType::Music && needed == Control::Volume;
        SetFailure(isVolume ? tr("Error: failed to set volume: %1").arg(reason)
                            : tr("Error: failed to send %1 command: %2").arg(name, reason));
        if (lastCommandId_ == commandId) {  // the player may never report this command as carried out
            lastCommandId_ = previous;
            busy_.reset();
        }
        TestConnections(Player());
    }
}

Async::Task<> RemotePlayback::Refuse() {
    throw TavuErrorException(ToError(RemoteControlError::CommandNotSupportedInThisState));
    co_return;
}

Async::Task<> RemotePlayback::Do(const PlayerOrder::SkipTo& order) {
    return SendAsync("skipTo", Control::SkipNext | Control::SkipPrevious,
                     [key = order.key](RemoteControlClient& client, qint64 id) { return client.SkipToAsync(key, id); });
}

Async::Task<> RemotePlayback::Do(const PlayerOrder::SeekTo& order) {
    const Time position = order.position;
    if (Can(Control::SeekTo)) {
        timeline_.position = position;
        isSeeking_ = true;
        emit changed();
    }
    return SendAsync("seekTo", Control::SeekTo,
                     [position](RemoteControlClient& client, qint64 id) { return client.SeekToAsync(position, id); });
}

Async::Task<> RemotePlayback::Do(const PlayerOrder::SetShuffle& order) {
    const bool isShuffled =
        order.shuffle == ShuffleType::Toggle ? !timeline_.shuffle.value_or(false) : order.shuffle == ShuffleType::On;
    return SendAsync("SetShuffle", Control::Shuffle, [isShuffled](RemoteControlClient& client, qint64 id) {
        return client.SetShuffleAsync(isShuffled, id);
    });
}

Async::Task<> RemotePlayback::Do(const PlayerOrder::SetRepeat& order) {
    const RepeatType repeat =
        order.repeat == RepeatType::Next ? NextRepeatType(timeline_.repeat.value_or(RepeatType::None)) : order.repeat;
    return SendAsync("SetRepeat", Control::Repeat,
                     [repeat](RemoteControlClient& client, qint64 id) { return client.SetRepeatAsync(repeat, id); });
}

Async::Task<> RemotePlayback::SetVolumeAsync(double volume) {
    if (!Can(Control::Volume)) co_return;
    timeline_.volume = volume;
    SaveVolume();
    isVolumeChosen_ = true;
    emit changed();
    nextVolume_ = volume;
    if (isSettingVolume_) co_return;
    const QScopedValueRollback setting(isSettingVolume_, true);
    while (nextVolume_) {
        const double next = *std::exchange(nextVolume_, {});
        co_await SendAsync("SetVolume", Control::Volume,
                           [next](RemoteControlClient& client, qint64 id) { return client.SetVolumeAsync(next, id); });
    }
}

Async::Task<> RemotePlayback::SetMutedAsync(bool isMuted) {
    const auto* saved = FindSavedVolume(type_);
    if (!saved || isMuted == IsMuted()) co_return;
    if (isMuted && timeline_.volume) heard_ = HeardVolume(*timeline_.volume);
    if (isMuted || *saved) co_await SetVolumeAsync(isMuted ? 0 : **saved);
}

void RemotePlayback::SaveVolume() {
    const double heard = timeline_.volume ? heard_.Follow(*timeline_.volume) : 0;
    if (auto* saved = FindSavedVolume(type_); saved && heard > 0) *saved = heard;
}

// New media.

Async::Task<> RemotePlayback::PlayMediaAsync(Start start) {
    const std::stop_token replaced = start_.Begin();
    ShowBusy(longestAnswerToStart);
    isUpToDate_ = false;
    firstCommandId_ = lastCommandId_ = std::numeric_limits<qint64>::max();
    hasSentMedia_ = true;
    SetFailure({});  // now, because the player may start, and report a failure, before it has answered
    timeline_ = {};
    timeline_.position = start.offset;
    emit changed();
    const QString kind = QString::fromLatin1(EnumName(type_)).toLower();
    playbackLog.Debug("Playing {0} remotely on {1}", kind, Player()->name);
    const std::stop_token end = AppLifetimeStatus::Current()->CancellationToken();
    bool isSent = false;
    try {
        const auto media = co_await client_->DescribeMediaAsync(start.queue ? start.queue->GetContainer() : nullptr,
                                                                start.item, start.media, start.offset);
        if (replaced.stop_requested()) co_return;
        firstCommandId_ = lastCommandId_ = client_->GetNextCommandId();
        isSent = true;
        {
            const Async::Scope wait({});
            LogExceptionIfFaulted(TestConnectionsUnlessAnsweredAsync(Player(), wait.Token()));
            co_await client_->PlayMediaAsync(media, firstCommandId_, end);
        }
        // The player cannot know that a queue which exists only on this device is shuffled.
        if (start.queue && start.queue->IsLocal() && start.queue->IsShuffled())
            co_await client_->SetShuffleAsync(true, client_->GetNextCommandId());
        if (start.queue) ApplicationPlayQueueManager::Current()->ResetApplicationPlayQueueIfNecessary(*start.queue);
    } catch (const TavuException& failure) {
        playbackLog.Failed("casting {0}", kind);
        const bool hasAnswered = dynamic_cast<const TavuHttpException*>(&failure) != nullptr;
        // The user has chosen something else, or has left: then the player may have got something else by now.
        const bool hasUserLeft = Token().stop_requested() && !hasAnswered;
        if (end.stop_requested() || replaced.stop_requested() || hasUserLeft) co_return;
        busy_.reset();
        if (!hasAnswered && isUpToDate_ && IsPlaying()) co_return;  // only the answer was lost
        // Without an answer, the player may still start. It carries out one command after the other, so it stops then.
        if (isSent && !hasAnswered) LogExceptionIfFaulted(TrySendPlaybackCommandAsync(Player(), type_, "stop"));
        auto& players = *PlayerSubscriptionManager::Current();
        if (players.Player() == Player()) LogExceptionIfFaulted(players.GiveUpAsync(failure, start.failure));
    }
}

}  // namespace Tavu
