#pragma once

#include <Net/Devices/ConnectionRules.h>

#include <QDateTime>

#include <chrono>

namespace TavuNet {
class TavuConnection;
class TavuItem;
}  // namespace TavuNet

/// Durations, dates and connections in the words of tiles, pages and players.
namespace Tavu {

/// In words: "45 sec", "4 min, 30 sec", "2 hours, 5 min", "1 day, 2 hours, 3 min". Lines never break between a number
/// and its unit.
QString ToFriendlyRuntimeString(std::chrono::milliseconds duration);
/// "42:07", and "01:02:03" from an hour on.
QString ToRuntimeString(std::chrono::milliseconds duration);

/// "05 Mar 2016", in the user's language; empty for no date.
QString ToFriendlyDate(QDate date);
/// "3 hours ago", roughly. Dates in the future count the same, since a server's clock may be fast.
QString ToRelativeFriendlyString(const QDateTime& date, const QDateTime& now = QDateTime::currentDateTimeUtc());

/// "Trailer": what an extra is to its film. Empty for other items, and for kinds of extras that are newer than Tavu.
QString ToRelationString(const TavuNet::TavuItem& item);
/// "Building the lamp (Behind the scenes)", and the title alone of what has no such relation.
QString ToTitleWithRelation(const TavuNet::TavuItem& item);

/// The host of the connection. Secure direct addresses have long host names, which are shortened to the parts that
/// differ.
QString ToFriendlyName(const TavuNet::TavuConnection& connection);
QString ToDescription(TavuNet::AutoDowngradeToInsecureConnection setting);

}  // namespace Tavu
