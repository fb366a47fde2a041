#include "TimelineSendContext.h"

#include "TimelineSenderManager.h"

#include <Net/Devices/ConnectionRules.h>
#include <Net/Model/TavuItem.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

TimelineSendContext::TimelineSendContext(TimelineSenderManager& sender, Item item, Item copy)
    : sender_(&sender), item_(std::move(item)), copy_(std::move(copy)) {}

TimelineSendContext::~TimelineSendContext() {
    if (sender_) sender_->OnTargetsChanged();
}

void TimelineSendContext::SetIsPaused(bool isPaused) {
    if (std::exchange(isPaused_, isPaused) != isPaused && sender_) sender_->OnTargetsChanged();
}

bool TimelineSendContext::IsMusic() const { return item_->IsMusicItem(); }

TavuClient::Pointer TimelineSendContext::Client() const {
    const auto client = item_->Client();
    return client && client->IsMyTavu() ? TavuClient::FromMyTavuAccessToken() : client;
}

bool TimelineSendContext::ShouldSendTimeline() const {
    const auto client = Client();
    if (!client) return false;
    return client->IsMyTavu() || client->Connection().IsCloudSync() || client->IsSelf() ||
           client->IsMultiuserServer() || IsOwnedOrInHome(client->Connection().ownership) ||
           client->IsSecondaryServer();
}

std::chrono::milliseconds TimelineSendContext::GetServerTimelineInterval() const {
    if (!ShouldSendTimeline()) return 0ms;
    const auto client = Client();
    if (client->IsMyTavu()) return 15s;
    if (client->IsSelf()) return 1s;
    if (isPaused_) {
        // These servers end a session when no timelines arrive for it.
        const auto server = client->Server();
        return server && server->IsVersionOrGreater(ServerKnowledge::StreamingDecisionVersion) ? 75s : 0s;
    }
    return client->IsLocalServer() ? 5s : 15s;
}

}  // namespace Tavu
