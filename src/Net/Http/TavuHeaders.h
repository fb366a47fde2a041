#pragma once

#include <QByteArrayView>

/// The names of our own headers; query parameters use the same names.
namespace TavuNet::TavuHeaders {

inline constexpr char Prefix[] = "X-Tavu-";

inline constexpr char XTavuClientCapabilities[] = "X-Tavu-Client-Capabilities";
inline constexpr char XTavuClientIdentifier[] = "X-Tavu-Client-Identifier";
inline constexpr char XTavuClientPlatform[] = "X-Tavu-Client-Platform";
inline constexpr char XTavuClientProfileExtra[] = "X-Tavu-Client-Profile-Extra";
inline constexpr char XTavuClientProfileName[] = "X-Tavu-Client-Profile-Name";
inline constexpr char XTavuContainerSize[] = "X-Tavu-Container-Size";
inline constexpr char XTavuContainerStart[] = "X-Tavu-Container-Start";
inline constexpr char XTavuDevice[] = "X-Tavu-Device";
inline constexpr char XTavuDeviceName[] = "X-Tavu-Device-Name";
inline constexpr char XTavuDeviceScreenDensity[] = "X-Tavu-Device-Screen-Density";
inline constexpr char XTavuDeviceScreenResolution[] = "X-Tavu-Device-Screen-Resolution";
inline constexpr char XTavuModel[] = "X-Tavu-Model";
inline constexpr char XTavuPlatform[] = "X-Tavu-Platform";
inline constexpr char XTavuPlatformVersion[] = "X-Tavu-Platform-Version";
inline constexpr char XTavuProduct[] = "X-Tavu-Product";
inline constexpr char XTavuProvides[] = "X-Tavu-Provides";
inline constexpr char XTavuSupportedCommands[] = "X-Tavu-Supported-Commands";
inline constexpr char XTavuTargetClientIdentifier[] = "X-Tavu-Target-Client-Identifier";
inline constexpr char XTavuToken[] = "X-Tavu-Token";
inline constexpr char XTavuVendor[] = "X-Tavu-Vendor";
inline constexpr char XTavuVersion[] = "X-Tavu-Version";

}  // namespace TavuNet::TavuHeaders
