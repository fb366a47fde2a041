#include "OSVersion.h"

#include <Platform/Process/DeviceInformation.h>

namespace TavuNet {

QVersionNumber OSVersion::Get() {
    QList<int> parts = Platform::ThisDevice().systemVersion.segments();
    parts.resize(4);
    return QVersionNumber(parts);
}

}  // namespace TavuNet
