#pragma once

#include "TavuServerManager.h"

namespace TavuNet {

/// Whether the server answers, but cannot be used because nobody vouches for its certificate. Main thread only.
bool IsCertificateInvalid(const TavuServer& server);

/// Whether the server answers, but does not let the present user in. Main thread only.
bool HasRefused(const TavuServer& server);

/// The server that the user wants to see, also while another one stands in for it: the chosen one or, before the first
/// choice, one of the user's own, or else one that has yet to be updated, or else a friend's, or else one that answers
/// but cannot be used. Null when there is none. Main thread only.
std::shared_ptr<TavuServer> FindAwaitedServer(const TavuServerManager& manager);

/// Whether that server or the primary one cannot be reached.
bool IsServerMissing(const TavuServerManager& manager);

}  // namespace TavuNet
