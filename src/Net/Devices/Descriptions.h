#pragma once

#include "TavuDevice.h"

/// Texts for the properties of connections, in logs, metrics and settings pages; and a parser for what devices provide.
namespace TavuNet {

// Empty for a value without a description.
QString ToDescription(ConnectionOwnership ownership);
QString ToDescription(TavuConnectionType type);
QString ToCapitalizedDescription(ConnectionState state);

/// Parses "server,player,sync-target".
TavuProvides ToTavuProvidesFlags(const QString& text);

}  // namespace TavuNet
