#pragma once

#include <QString>

namespace Tavu {

class Preferences;

/// Tells servers who asks and what this device is like (`TavuNet::TavuDefaultHttpHeaders`). Before the first request,
/// when the display is known.
void SetDefaultHttpHeaders(const Preferences& preferences);

/// What this device does for others: "controller,sync-target,player,pubsub-player,server".
QString GetXTavuProvidesHeader(const Preferences& preferences);

}  // namespace Tavu
