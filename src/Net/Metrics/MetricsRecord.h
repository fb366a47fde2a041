#pragma once

#include <QList>
#include <QVariant>

namespace TavuNet {

/// The properties of a usage event, in the order in which the metrics service gets them:
///
///     MetricsRecord{{"page", "preplay"}, {"type", ToMetricsType(item)}}
///
/// A value is a text, a number, a boolean or another record. Invalid values and null texts are left out; an empty text
/// is sent as such.
using MetricsRecord = QList<std::pair<QString, QVariant>>;

/// Null when there is no such key.
QVariant Find(const MetricsRecord& record, QStringView key);

/// A list of records as the metrics service takes it, on one line: `[{"event": "client:start"}, …]`.
QByteArray ConvertRequestsToJson(const QList<MetricsRecord>& records);

}  // namespace TavuNet
