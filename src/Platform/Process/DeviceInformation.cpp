#include "DeviceInformation.h"

#include <QFile>
#include <QSysInfo>

namespace Platform {

namespace {

/// One fact from the firmware, as reported by the kernel.
QString Firmware(const char* fact) {
    QFile file(QStringLiteral("/sys/class/dmi/id/") + QLatin1String(fact));
    if (!file.open(QIODevice::ReadOnly)) return {};
    const QString text = QString::fromUtf8(file.readLine(256)).trimmed();
    return text.isEmpty() ? QString() : text;
}

/// The chassis types of the SMBIOS standard, as far as anyone plays media on them.
QString Category(int chassis) {
    switch (chassis) {
        case 3:
        case 4:
        case 5:
        case 6:
        case 7:
        case 15:
        case 16:
        case 24:
        case 34:
        case 35: return "Desktop";
        case 8:
        case 9:
        case 10:
        case 14: return "Notebook";
        case 11: return "Handheld";
        case 13: return "All in One";
        case 17:
        case 23: return "Server";
        case 30: return "Tablet";
        case 31:
        case 32: return "Convertible";
        default: return {};
    }
}

DeviceInformation Read() {
    const auto named = QVersionNumber::fromString(QSysInfo::productVersion());
    return {
        .manufacturer = Firmware("sys_vendor"),
        .model = Firmware("product_name"),
        .category = Category(Firmware("chassis_type").toInt()),
        .systemName = QSysInfo::prettyProductName(),
        .systemVersion = named.isNull() ? QVersionNumber::fromString(QSysInfo::kernelVersion()) : named,
        .architecture = QSysInfo::currentCpuArchitecture(),
    };
}

}  // namespace

const DeviceInformation& ThisDevice() {
    static const DeviceInformation device = Read();
    return device;
}

}  // namespace Platform
