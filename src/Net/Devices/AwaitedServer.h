#pragma once

#include "TavuServerManager.h"

namespace TavuNet {

/// The server that the user wants to see, also while another one stands in for it: the chosen one or, before the first
/// choice, one of the user's own, or else one that has yet to be updated. Null when there is none. Main thread only.
std::shared_ptr<TavuServer> FindAwaitedServer(const TavuServerManager& manager);

}  // namespace TavuNet
