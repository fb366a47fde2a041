#pragma once

#include <Net/Http/TavuHttpRequest.h>

namespace Tavu {

class Preferences;

/// Whether a request may use what this device serves: those of its own programs always, those of other devices and of
/// web pages when the user has allowed it. Any thread.
bool MayUseLocalServer(const TavuNet::TavuHttpRequest& request, const Preferences& preferences);

}  // namespace Tavu
