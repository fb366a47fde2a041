#pragma once

#include <QString>

/// The texts of this room that users read, by their keys. They stand in Resources.ts; a translation lies beside it as
/// Resources_de.ts.
namespace TavuNet::Resources {

/// In the user's language; empty for a key that nobody wrote. Any thread.
QString GetString(const QString& key);

}  // namespace TavuNet::Resources
