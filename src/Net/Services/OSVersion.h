#pragma once

#include <QVersionNumber>

namespace TavuNet {

/// The families of devices that servers tell apart.
enum class DeviceType { Windows = 0, WindowsPhone = 1, Xbox = 2 };

/// What others are told of this system; `Platform::ThisDevice` knows more. Any thread.
namespace OSVersion {

/// Always in four parts: 12.5.0.0.
QVersionNumber Get();

/// We are the desktop's program, wherever it runs.
constexpr TavuNet::DeviceType DeviceType() { return TavuNet::DeviceType::Windows; }

}  // namespace OSVersion
}  // namespace TavuNet
