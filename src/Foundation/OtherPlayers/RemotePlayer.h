#pragma once

#include <Net/RemoteControl/RemoteControlClient.h>
#include <Net/Timelines/TimelineData.h>

/// Single commands to other players. Main thread only.
namespace Tavu {

using RemotePlayer = std::shared_ptr<TavuNet::TavuPlayer>;

/// True also while the player is still buffering.
constexpr bool IsPlaying(TavuNet::TimelineState state) {
    return state == TavuNet::TimelineState::Playing || state == TavuNet::TimelineState::Buffering;
}

/// The message for the user when a player has refused a command: how to solve the problem if that is known, else
/// `otherwise`.
QString GetRefusalText(const TavuNet::TavuException& failure, const QString& otherwise);

// Commands that each make a client of their own. Nothing is sent when the player is null or does not support the
// command.

std::shared_ptr<TavuNet::RemoteControlClient> CreateRemoteControlClient(const RemotePlayer& player,
                                                                        std::optional<TavuNet::MediaType> type = {});

// These log failures.

/// `command` is a name like "stop".
Async::Task<> TrySendPlaybackCommandAsync(RemotePlayer player, TavuNet::MediaType type, QString command);
/// Tells the player that its play queue was changed on the server.
Async::Task<> TryRefreshPlayQueueAsync(RemotePlayer player, TavuNet::MediaType type, int playQueueId);

/// See `RemoteControlClient::PollAsync`, which can fail. None when the player was not asked.
Async::Task<std::optional<TavuNet::TimelineDataContainer>> TrySendPollCommandAsync(
    RemotePlayer player, std::shared_ptr<TavuNet::TavuContainer> container, TavuNet::QueryStringBuilder parameters);

}  // namespace Tavu
