#pragma once

#include <Net/Http/TavuHttpRequest.h>

namespace Tavu {

class Preferences;

/// Whether a request may use what this device serves. Requests of the user's own programs and of the system's services
/// always may; those of other people, devices and web pages only when the user has allowed it. Any thread.
bool MayUseLocalServer(const TavuNet::TavuHttpRequest& request, const Preferences& preferences);

}  // namespace Tavu
