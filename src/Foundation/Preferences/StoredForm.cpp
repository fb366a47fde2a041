#include "StoredForm.h"

#include <Net/Tools/ProtocolText.h>

#include <cmath>

namespace Tavu {

namespace {

const QString timeFormat = QStringLiteral("MM/dd/yyyy HH:mm:ss");

}  // namespace

std::chrono::milliseconds FractionalMilliseconds::Read(const Platform::Setting& stored) {
    const double value = std::get<double>(stored);
    const bool isTime = std::abs(value) < 1e15;  // false for NaN
    return std::chrono::milliseconds(isTime ? std::llround(value) : 0);
}

Platform::Setting StoredForm<QDateTime>::Write(const QDateTime& value) { return value.toUTC().toString(timeFormat); }

QDateTime StoredForm<QDateTime>::Read(const Platform::Setting& stored) {
    QDateTime time = QDateTime::fromString(std::get<QString>(stored), timeFormat);
    time.setTimeSpec(Qt::UTC);
    return time.isValid() ? time : TavuNet::Never();
}

}  // namespace Tavu
