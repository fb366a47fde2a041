#include "MetricsRecord.h"

#include <QJsonArray>
#include <QJsonDocument>

namespace TavuNet {

namespace {

bool IsAbsent(const QVariant& value) {
    return !value.isValid() || (value.typeId() == QMetaType::QString && value.toString().isNull());
}

QByteArray ToJson(const MetricsRecord& record);

QByteArray ToJson(const QVariant& value) {
    if (value.metaType() == QMetaType::fromType<MetricsRecord>()) return ToJson(value.value<MetricsRecord>());
    const QByteArray array = QJsonDocument(QJsonArray{QJsonValue::fromVariant(value)}).toJson(QJsonDocument::Compact);
    return array.mid(1, array.size() - 2);
}

QByteArray ToJson(const MetricsRecord& record) {
    QByteArrayList entries;
    for (const auto& [key, value] : record)
        if (!IsAbsent(value)) entries << '"' + key.toUtf8() + "\": " + ToJson(value);
    return '{' + entries.join(',') + '}';
}

}  // namespace

QVariant Find(const MetricsRecord& record, QStringView key) {
    for (const auto& [name, value] : record)
        if (name == key) return value;
    return {};
}

QByteArray ConvertRequestsToJson(const QList<MetricsRecord>& records) {
    QByteArrayList texts;
    for (const MetricsRecord& record : records) texts << ToJson(record);
    return '[' + texts.join(", ") + ']';
}

}  // namespace TavuNet
