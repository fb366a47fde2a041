#include "StreamingDecisionHelper.h"

#include "TavuClient.h"
#include "TavuHeaders.h"

#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tracing/Invariant.h>

namespace TavuNet {

void StreamingDecisionHelper::SetStreamingDecisionQueryParameters(QueryStringBuilder& parameters,
                                                                  const TavuPart& part) {
    const auto item = part.Item();
    Invariant::Assert(item != nullptr, "a part belongs to an item");
    const auto client = item ? item->Client() : nullptr;
    const auto server = client ? client->Server() : nullptr;
    if (!server || client->IsSelf() || !server->IsVersionOrGreater(ServerKnowledge::StreamingDecisionVersion)) return;

    parameters.Set(TavuHeaders::XTavuSupportedCommands, part.IsVideo() ? "abort,changeQuality" : "abort");
    parameters.Set("location", GetNetworkLocation(*server));
    const auto profile = GetInternetConnectionProfile();
    if (profile && profile->inboundBitsPerSecond)
        parameters.Set("bandwidth", QString::number(*profile->inboundBitsPerSecond >> 10));
    parameters.Set("hasMDE", "1");
}

QString StreamingDecisionHelper::GetNetworkLocation(const TavuServer& server) {
    if (GetConnectionType(GetInternetConnectionProfile()) == NetworkType::Cellular) return "cellular";
    return IsInLocalNetwork(server) ? "lan" : "wan";
}

}  // namespace TavuNet
