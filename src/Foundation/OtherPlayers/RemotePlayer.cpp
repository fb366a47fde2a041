#include "RemotePlayer.h"

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

bool Knows(const RemotePlayer& player, PlayerProtocolCapability capability) {
    return player && player->playerCapabilities.testFlag(capability);
}

}  // namespace

QString GetRefusalText(const TavuException& failure, const QString& otherwise) {
    const auto* refusal = dynamic_cast<const TavuHttpException*>(&failure);
    return refusal && refusal->statusCode == 403
               ? QObject::tr("The player is asking who’s watching. Choose a user there, then try again.")
               : otherwise;
}

std::shared_ptr<RemoteControlClient> CreateRemoteControlClient(const RemotePlayer& player,
                                                               std::optional<MediaType> type) {
    return Async::Make<RemoteControlClient>(
        player, type, [] { return Preferences::Current()->GetNextRemoteControlCommandId(); },
        Timeouts::SendRemoteControlCommand);
}

Async::Task<> TrySendPlaybackCommandAsync(RemotePlayer player, MediaType type, QString command) {
    if (!Knows(player, PlayerProtocolCapability::Playback)) co_return;
    try {
        const auto client = CreateRemoteControlClient(player, type);
        co_await client->SendPlaybackCommandAsync(command, client->GetNextCommandId());
    } catch (const std::exception&) {
        Log("TavuPlayer").Failed("sending {0} command", command);
    }
}

Async::Task<> TryRefreshPlayQueueAsync(RemotePlayer player, MediaType type, int playQueueId) {
    if (!Knows(player, PlayerProtocolCapability::PlayQueues)) co_return;
    try {
        const auto client = CreateRemoteControlClient(player, type);
        co_await client->RefreshPlayQueueAsync(playQueueId, client->GetNextCommandId());
    } catch (const std::exception&) {
        Log("TavuPlayer").Failed("sending RefreshRemotePlayQueue command");
    }
}

Async::Task<std::optional<TimelineDataContainer>> TrySendPollCommandAsync(RemotePlayer player,
                                                                          std::shared_ptr<TavuContainer> container,
                                                                          QueryStringBuilder parameters) {
    if (!Knows(player, PlayerProtocolCapability::Timeline)) co_return std::nullopt;
    const auto client = CreateRemoteControlClient(player);
    co_return co_await client->PollAsync(container, parameters, client->GetNextCommandId());
}

}  // namespace Tavu
