#pragma once

#include "TavuDevice.h"

/// Words for connections, in logs and metrics and on settings pages; and those by which devices say what they are.
namespace TavuNet {

// Empty where there is no word.
QString ToDescription(ConnectionOwnership ownership);
QString ToDescription(TavuConnectionType type);
QString ToCapitalizedDescription(ConnectionState state);

/// From "server,player,sync-target".
TavuProvides ToTavuProvidesFlags(const QString& text);

}  // namespace TavuNet
