#include "FriendlyTexts.h"

#include <Foundation/Texts/Resources.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuConnection.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tools/EnumNames.h>

#include <QLocale>

#include <cmath>
#include <stdexcept>

namespace Tavu {

using namespace std::chrono;

namespace {

/// At least two digits, as on a clock.
QString ClockDigits(qint64 number) { return QStringLiteral("%1").arg(number, 2, 10, QChar('0')); }

QString DaysText(qint64 count) {
    return count == 1 ? QObject::tr("1\u00a0day") : QObject::tr("%1\u00a0days").arg(count);
}

QString HoursText(qint64 count) {
    return count == 1 ? QObject::tr("1\u00a0hour") : QObject::tr("%1\u00a0hours").arg(count);
}

}  // namespace

QString ToFriendlyRuntimeString(milliseconds duration) {
    const hh_mm_ss time(floor<seconds>(duration));
    const qint64 allHours = time.hours().count();
    const qint64 minutes = time.minutes().count();
    const qint64 seconds = time.seconds().count();
    if (allHours == 0 && minutes == 0) return QObject::tr("%1\u00a0sec").arg(seconds);
    if (allHours == 0 && minutes <= 5 && seconds != 0)
        return QObject::tr("%1\u00a0min, %2\u00a0sec").arg(minutes).arg(seconds);
    if (allHours == 0) return QObject::tr("%1\u00a0min").arg(minutes);
    if (allHours < 24 && minutes == 0) return HoursText(allHours);
    if (allHours < 24) return QObject::tr("%1, %2\u00a0min").arg(HoursText(allHours)).arg(minutes);
    return QObject::tr("%1, %2, %3\u00a0min").arg(DaysText(allHours / 24), HoursText(allHours % 24)).arg(minutes);
}

QString ToRuntimeString(milliseconds duration) {
    const hh_mm_ss time(floor<seconds>(duration));
    const QString minutes = ClockDigits(time.minutes().count()) + ':' + ClockDigits(time.seconds().count());
    return time.hours().count() ? ClockDigits(time.hours().count()) + ':' + minutes : minutes;
}

QString ToFriendlyDate(QDate date) { return QLocale().toString(date, "dd MMM yyyy"); }

QString ToRelativeFriendlyString(const QDateTime& date, const QDateTime& now) {
    const double days = double(std::abs(date.msecsTo(now))) / 86'400'000;
    const auto ago = [](double count, const QString& one, const QString& many) {
        const auto rounded = std::lrint(count);
        return rounded > 1 ? many.arg(rounded) : one;
    };
    const double minutes = days * 24 * 60;
    if (minutes < 1) return QObject::tr("just now");
    if (minutes < 59.5) return ago(minutes, QObject::tr("a minute ago"), QObject::tr("%1 minutes ago"));
    if (minutes < 90) return QObject::tr("an hour ago");
    if (days < 1) return ago(days * 24, QObject::tr("an hour ago"), QObject::tr("%1 hours ago"));
    if (days < 2) return QObject::tr("yesterday");
    if (std::lrint(days) < 30) return ago(days, QObject::tr("yesterday"), QObject::tr("%1 days ago"));
    if (std::lrint(days / 30) < 12) return ago(days / 30, QObject::tr("a month ago"), QObject::tr("%1 months ago"));
    return ago(days / 365, QObject::tr("a year ago"), QObject::tr("%1 years ago"));
}

QString ToRelationString(const TavuNet::TavuItem& item) {
    const auto relation = item.GetEnum<TavuNet::TavuMetadataRelation>("extraType");
    const bool isKnown = relation != TavuNet::TavuMetadataRelation::Unknown && !TavuNet::EnumName(relation).empty();
    return isKnown ? ToMetadataRelationString(relation) : QString();
}

QString ToTitleWithRelation(const TavuNet::TavuItem& item) {
    const QString title = item.GetTitle(), relation = ToRelationString(item);
    return relation.isEmpty() || relation == title ? title : QObject::tr("%1 (%2)").arg(title, relation);
}

QString ToFriendlyName(const TavuNet::TavuConnection& connection) {
    const QString host = connection.address.host();
    if (!TavuNet::IsSecureTavuDirectHost(connection.address)) return host;
    return host.section('.', 0, 0) + ".*." + host.section('.', 2);
}

QString ToDescription(TavuNet::AutoDowngradeToInsecureConnection setting) {
    using enum TavuNet::AutoDowngradeToInsecureConnection;
    switch (setting) {
        case Never: return Resources::GetString("AutoDowngradeToInsecureConnection_Never");
        case OnSameNetwork: return Resources::GetString("AutoDowngradeToInsecureConnection_OnSameNetwork");
        case Always: return Resources::GetString("AutoDowngradeToInsecureConnection_Always");
        case Invalid: break;
    }
    throw std::out_of_range("value");
}

}  // namespace Tavu
