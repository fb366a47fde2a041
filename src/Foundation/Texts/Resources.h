#pragma once

#include <QString>

/// The texts of this library (see `TavuNet::TextCatalogue`).
namespace Tavu::Resources {

QString GetString(const QString& key);

}  // namespace Tavu::Resources
