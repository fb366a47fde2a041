#include "TextCatalogue.h"

#include <QLocale>

namespace TavuNet {

TextCatalogue::TextCatalogue(const QString& layer) : context_(layer.toUtf8() + "/Resources") {
    // QTranslator finds Resources.qm, which is English, only if it is told the suffix.
    [[maybe_unused]] const bool isThere = texts_.load(QLocale(), "Resources", "_", ":/" + layer, ".qm");
    Q_ASSERT(isThere);
}

}  // namespace TavuNet
