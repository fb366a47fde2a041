#include "VersionParser.h"

#include <QStringList>

namespace TavuNet {

std::optional<QVersionNumber> VersionParser::TryParse(const QString& text) {
    const QString parts = text.section('-', 0, 0).trimmed().section('.', 0, 3);
    qsizetype end = 0;
    const auto version = QVersionNumber::fromString(parts, &end);
    if (version.segmentCount() < 2 || end != parts.size()) return std::nullopt;
    return version;
}

}  // namespace TavuNet
