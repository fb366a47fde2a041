#pragma once

#include <QString>

/// The texts of the `Net` layer (see `TextCatalogue`).
namespace TavuNet::Resources {

QString GetString(const QString& key);

}  // namespace TavuNet::Resources
