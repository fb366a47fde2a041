#pragma once

#include <QVersionNumber>

namespace TavuNet {

/// What we report about this system to other devices. `Platform::ThisDevice` has more details. Any thread.
namespace OSVersion {

/// Always in four parts: 12.5.0.0.
QVersionNumber Get();

}  // namespace OSVersion
}  // namespace TavuNet
