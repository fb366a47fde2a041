#pragma once

#include <QVersionNumber>

#include <optional>

namespace TavuNet::VersionParser {

/// Parses a version as servers report it, "1.2.3.4567-abcdef". Ignores everything after the first "-", and a fifth
/// part. None when there are fewer than two parts.
std::optional<QVersionNumber> TryParse(const QString& text);

}  // namespace TavuNet::VersionParser
