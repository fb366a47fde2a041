#pragma once

#include <QString>

/// The texts of this room (see `TextCatalogue`).
namespace TavuNet::Resources {

QString GetString(const QString& key);

}  // namespace TavuNet::Resources
