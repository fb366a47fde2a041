#pragma once

#include <QVersionNumber>

#include <optional>

namespace TavuNet::VersionParser {

/// A version as servers report it, "1.2.3.4567-abcdef": what follows the first "-" is left out, and so is a fifth part.
/// None when there are less than two parts.
std::optional<QVersionNumber> TryParse(const QString& text);

}  // namespace TavuNet::VersionParser
