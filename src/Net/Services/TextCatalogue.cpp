#include "TextCatalogue.h"

#include <QLocale>

namespace TavuNet {

TextCatalogue::TextCatalogue(const QString& room) : context_(room.toUtf8() + "/Resources") {
    // QTranslator finds Resources.qm, which is English, only if it is told the suffix.
    [[maybe_unused]] const bool isThere = texts_.load(QLocale(), "Resources", "_", ":/" + room, ".qm");
    Q_ASSERT(isThere);
}

}  // namespace TavuNet
