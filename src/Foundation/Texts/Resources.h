#pragma once

#include <QString>

/// The texts of the `Foundation` layer (see `TavuNet::TextCatalogue`).
namespace Tavu::Resources {

QString GetString(const QString& key);

}  // namespace Tavu::Resources
