#include "LenientNumber.h"

#include <QRegularExpression>

namespace TavuNet {

std::optional<long long> ParseLenientInteger(std::string_view text) {
    static const QRegularExpression form(
        R"(^([-+(]?)\s*([0-9][0-9,]*|(?=\.[0-9]))(?:\.([0-9]*))?(?:[eE]([-+]?[0-9]{1,3}))?\s*([-+)]?)$)");
    if (text.size() > 100) return std::nullopt;
    const QString number = QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())).remove(u'¤').trimmed();
    const auto match = form.match(number);
    const QString sign = match.captured(1) + match.captured(5);
    if (!match.hasMatch() || !QStringList{"", "+", "-", "()"}.contains(sign)) return std::nullopt;

    const QString fraction = match.captured(3);
    QString digits = match.captured(2).remove(',') + fraction;
    if (const auto zeros = match.captured(4).toInt() - fraction.size(); zeros >= 0) {
        digits.append(QString(std::min<qsizetype>(zeros, 20), '0'));  // more than 19 are out of range
    } else {
        const QString rest = digits.right(-zeros);
        if (rest.count('0') != rest.size()) return std::nullopt;
        digits.chop(-zeros);
    }
    bool isInRange = false;
    const long long value = digits.prepend(sign == "-" || sign == "()" ? "-0" : "0").toLongLong(&isInRange);
    return isInRange ? std::optional(value) : std::nullopt;
}

}  // namespace TavuNet
