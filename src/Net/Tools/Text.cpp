#include "Text.h"

#include <QCryptographicHash>
#include <QStringList>

namespace TavuNet {

namespace {

QString FirstCharacter(const QString& word) { return word.left(word.front().isHighSurrogate() ? 2 : 1); }

QString Hash(const QString& text, QCryptographicHash::Algorithm algorithm) {
    return QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), algorithm).toHex().toUpper());
}

}  // namespace

QString ToInitials(const QString& name) {
    const QStringList words = name.trimmed().split(' ', Qt::SkipEmptyParts);
    if (words.isEmpty()) return {};
    const QString first = FirstCharacter(words.first());
    return words.size() == 1 ? first : first + FirstCharacter(words.last());
}

QString ToCamelCaseInvariant(const QString& text) { return text.left(1).toLower() + text.mid(1); }

bool IsLongerInUtf8(const QString& text, qsizetype size) {
    constexpr int most = 3;  // bytes for one QChar
    return text.size() * most > size && text.toUtf8().size() > size;
}

QString ToSha1(const QString& text) { return Hash(text, QCryptographicHash::Sha1); }
QString ToSha256(const QString& text) { return Hash(text, QCryptographicHash::Sha256); }

}  // namespace TavuNet
