#pragma once

#include "TavuServer.h"

/// A server that cannot be reached directly may lend itself a relay, a slow way through the account service. Main
/// thread only.
namespace TavuNet {

/// The signed-in user has no other way to the server.
bool IsRelayRequiredFor(const TavuServer& server);
/// The same, and the relay is not in use yet: `StartRelayForServerAsync` would help.
bool IsNewRelayConnectionRequiredFor(const TavuServer& server);

/// Makes the relay the active connection, and tests it. False when there is no need, no relay, or it does not work.
Async::Task<bool> StartRelayForServerAsync(std::shared_ptr<TavuServer> server, std::stop_token token);

}  // namespace TavuNet
