#pragma once

#include <Net/Devices/TavuServer.h>

/// A server that belongs to nobody can be claimed by the signed-in user: then it belongs to their account, and is
/// listed on all their devices. Main thread only.
namespace Tavu {

/// Whether to offer claiming now. A server that was not tested yet is tested first.
Async::Task<bool> CanClaimServerAsync(std::shared_ptr<TavuNet::TavuServer> server, std::stop_token token);

/// The user wants to claim the server later. The next offer comes in a week, and each further one later than the one
/// before.
void PutOffClaiming(TavuNet::TavuServer& server);

}  // namespace Tavu
