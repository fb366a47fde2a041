#include "Resources.h"

#include <QLocale>
#include <QTranslator>

#include <memory>

namespace TavuNet {

namespace {

/// In the user's language, else in English: Resources.qm, which QTranslator finds only if it is told the suffix.
std::unique_ptr<const QTranslator> LoadTexts() {
    auto texts = std::make_unique<QTranslator>();
    [[maybe_unused]] const bool isThere = texts->load(QLocale(), "Resources", "_", ":/Tavu.Net", ".qm");
    Q_ASSERT(isThere);
    return texts;
}

}  // namespace

QString Resources::GetString(const QString& key) {
    static const auto texts = LoadTexts();
    return texts->translate("Tavu.Net/Resources", key.toUtf8());
}

}  // namespace TavuNet
