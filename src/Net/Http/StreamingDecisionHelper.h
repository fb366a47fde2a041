#pragma once

#include "QueryString.h"

#include <Net/Devices/TavuServer.h>

namespace TavuNet {

class TavuPart;

/// The facts by which a server decides whether to send a file as it is or to convert it. Any thread.
namespace StreamingDecisionHelper {

/// Adds these facts to the parameters of a request for `part`, unless its server is too old to use them.
void SetStreamingDecisionQueryParameters(QueryStringBuilder& parameters, const TavuPart& part);

/// "lan", "wan" or "cellular": where we are, seen from the server.
QString GetNetworkLocation(const TavuServer& server);

}  // namespace StreamingDecisionHelper

}  // namespace TavuNet
