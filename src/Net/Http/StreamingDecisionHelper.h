#pragma once

#include "QueryString.h"

#include <Net/Devices/TavuServer.h>

namespace TavuNet {

class TavuPart;

/// What a server wants to know before it decides how to send us something. Any thread.
namespace StreamingDecisionHelper {

/// Adds it to the parameters of a request for `part`; nothing for servers that do not ask.
void SetStreamingDecisionQueryParameters(QueryStringBuilder& parameters, const TavuPart& part);

/// "lan", "wan" or "cellular": where we are, seen from the server.
QString GetNetworkLocation(const TavuServer& server);

}  // namespace StreamingDecisionHelper

}  // namespace TavuNet
