#pragma once

#include <QString>

namespace Tavu {

class Preferences;

/// Sets the headers that describe this device to servers (`TavuNet::TavuDefaultHttpHeaders`). To be called before the
/// first request, when the display is known.
void SetDefaultHttpHeaders(const Preferences& preferences);

/// The roles of this device: "controller,sync-target,player,pubsub-player,server".
QString GetXTavuProvidesHeader(const Preferences& preferences);

}  // namespace Tavu
