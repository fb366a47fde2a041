#pragma once

#include <Net/Devices/TavuServer.h>

/// A server that belongs to nobody can be claimed by the signed-in user: then it is one of his on all his devices. Main
/// thread only.
namespace Tavu {

/// Whether to offer that now. A server that nobody has tried yet is tested first.
Async::Task<bool> CanClaimServerAsync(std::shared_ptr<TavuNet::TavuServer> server, std::stop_token token);

/// The user puts it off. The next offer comes in a week, and each further one later than the one before.
void PutOffClaiming(TavuNet::TavuServer& server);

}  // namespace Tavu
