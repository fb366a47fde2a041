#include "RemoteControlError.h"

#include <Net/Services/Resources.h>
#include <Net/Tools/EnumNames.h>

namespace TavuNet {

TavuError ToError(RemoteControlError error) {
    constexpr int first = 10000;
    return {first + static_cast<int>(error), Resources::GetString(QString::fromLatin1(EnumName(error)))};
}

}  // namespace TavuNet
