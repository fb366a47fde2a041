#pragma once

#include "TavuServer.h"

/// A server that cannot be reached directly may offer a relay, which is a slow connection through the account service.
/// Main thread only.
namespace TavuNet {

/// The signed-in user has no other connection to the server.
bool IsRelayRequiredFor(const TavuServer& server);
/// The same, and the relay is not in use yet, so `StartRelayForServerAsync` may help.
bool IsNewRelayConnectionRequiredFor(const TavuServer& server);

/// Makes the relay the active connection, and tests it. False when none is needed or offered, or it does not work.
Async::Task<bool> StartRelayForServerAsync(std::shared_ptr<TavuServer> server, std::stop_token token);

}  // namespace TavuNet
