#pragma once

#include <Net/RemoteControl/RemoteControlClient.h>
#include <Net/Timelines/TimelineData.h>

/// What many need who deal with another player. Main thread only.
namespace Tavu {

using RemotePlayer = std::shared_ptr<TavuNet::TavuPlayer>;

/// What it plays comes soon, if not already.
constexpr bool IsPlaying(TavuNet::TimelineState state) {
    return state == TavuNet::TimelineState::Playing || state == TavuNet::TimelineState::Buffering;
}

/// What the user is told when a player refuses a command: how to help it where that is known, else `otherwise`.
QString GetRefusalText(const TavuNet::TavuException& failure, const QString& otherwise);

// Commands for which nobody keeps a client. A player that does not know them gets none, and neither does null.

std::shared_ptr<TavuNet::RemoteControlClient> CreateRemoteControlClient(const RemotePlayer& player,
                                                                        std::optional<TavuNet::MediaType> type = {});

// These log what goes wrong.

/// "stop"
Async::Task<> TrySendPlaybackCommandAsync(RemotePlayer player, TavuNet::MediaType type, QString command);
/// Tells it that the queue which it plays has been changed.
Async::Task<> TryRefreshPlayQueueAsync(RemotePlayer player, TavuNet::MediaType type, int playQueueId);

/// See `RemoteControlClient::PollAsync`, which can fail. None when the player was not asked.
Async::Task<std::optional<TavuNet::TimelineDataContainer>> TrySendPollCommandAsync(
    RemotePlayer player, std::shared_ptr<TavuNet::TavuContainer> container, TavuNet::QueryStringBuilder parameters);

}  // namespace Tavu
