#pragma once

#include <QVersionNumber>

namespace TavuNet {

/// The families of devices that servers distinguish.
enum class DeviceType { Windows = 0, WindowsPhone = 1, Xbox = 2 };

/// What we report about this system to other devices. `Platform::ThisDevice` has more details. Any thread.
namespace OSVersion {

/// Always in four parts: 12.5.0.0.
QVersionNumber Get();

/// We report the desktop family on every operating system.
constexpr TavuNet::DeviceType DeviceType() { return TavuNet::DeviceType::Windows; }

}  // namespace OSVersion
}  // namespace TavuNet
