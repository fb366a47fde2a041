#pragma once

#include <QString>

/// The texts of this room (see `TavuNet::TextCatalogue`).
namespace Tavu::Resources {

QString GetString(const QString& key);

}  // namespace Tavu::Resources
