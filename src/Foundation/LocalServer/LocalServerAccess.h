#pragma once

#include <Net/Http/TavuHttpRequest.h>

namespace Tavu {

class Preferences;

/// Whether a request may use what this device serves: those of the user's own programs and of the system's services
/// always, those of other people, devices and web pages when the user has allowed it. Any thread.
bool MayUseLocalServer(const TavuNet::TavuHttpRequest& request, const Preferences& preferences);

}  // namespace Tavu
