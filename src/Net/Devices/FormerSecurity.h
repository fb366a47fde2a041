#pragma once

#include "TavuServer.h"

/// Whether a server has once answered at an address of its own with a valid certificate, in this run or an earlier one.
/// Main thread only.
namespace TavuNet {

constexpr char formerSecurityKey[] = "Security:WasSecure";  // among the properties that are saved with the server

inline bool WasSecure(const TavuServer& server) { return server.CustomProperties().Has(formerSecurityKey); }
inline void RememberThatItIsSecure(TavuServer& server) { server.SetCustomProperty(formerSecurityKey, "1"); }

}  // namespace TavuNet
