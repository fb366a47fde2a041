#include "SavedValues.h"

#include <QRegularExpression>

namespace TavuNet {

std::string SavedValues::FromTime(std::chrono::milliseconds time) {
    const std::chrono::hh_mm_ss parts(time);
    std::string text = time < time.zero() ? "-PT" : "PT";
    if (parts.hours().count()) text += fmt::format("{}H", parts.hours().count());
    if (parts.minutes().count()) text += fmt::format("{}M", parts.minutes().count());
    const double seconds = std::chrono::duration<double>(parts.seconds() + parts.subseconds()).count();
    if (seconds || text.back() == 'T') text += fmt::format("{}S", seconds);
    return text;
}

std::optional<std::chrono::milliseconds> SavedValues::ToTime(const QString& text) {
    static const QRegularExpression form("^(-?)P(?:(\\d+)D)?(?:T(?:(\\d+)H)?(?:(\\d+)M)?(?:(\\d+(?:\\.\\d+)?)S)?)?$");
    const auto parts = form.match(text);
    if (!parts.hasMatch()) return std::nullopt;
    const double seconds =
        ((parts.captured(2).toDouble() * 24 + parts.captured(3).toDouble()) * 60 + parts.captured(4).toDouble()) * 60 +
        parts.captured(5).toDouble();
    return std::chrono::milliseconds(std::llround((parts.captured(1).isEmpty() ? 1000 : -1000) * seconds));
}

std::string SavedValues::FromDate(const QDateTime& date) { return date.toUTC().toString(Qt::ISODate).toStdString(); }

std::optional<QDateTime> SavedValues::ToDate(const QString& text) {
    const QDateTime date = QDateTime::fromString(text, Qt::ISODate);
    return date.isValid() ? std::optional(date) : std::nullopt;
}

}  // namespace TavuNet
