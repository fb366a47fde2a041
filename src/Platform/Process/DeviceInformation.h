#pragma once

#include <QString>
#include <QVersionNumber>

namespace Platform {

/// Facts about this machine. An unknown one is a null text.
struct DeviceInformation {
    QString manufacturer;          ///< "LENOVO"
    QString model;                 ///< "ThinkPad X1 Carbon"
    QString category;              ///< by the shape of its case: "Notebook", "Desktop", "Tablet"
    QString systemName;            ///< "Debian GNU/Linux 12 (bookworm)"
    QVersionNumber systemVersion;  ///< of the distribution, 12; the kernel's where it names none
    QString architecture;          ///< "x86_64"
};

/// Read once, then kept. Any thread.
const DeviceInformation& ThisDevice();

}  // namespace Platform
