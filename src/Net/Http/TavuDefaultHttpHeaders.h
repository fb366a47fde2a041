#pragma once

#include "HeaderTable.h"

#include <QString>

namespace TavuNet {

enum class DeviceClass { PC = 0, Mobile = 1, Tablet = 2, STB = 3, TV = 4, Cloud = 5 };

/// How this application introduces itself to servers. The main thread sets the values before the first request and when
/// one of them changes; every request, on any thread, uses the present values.
struct TavuDefaultHttpHeaders {
    static TavuDefaultHttpHeaders Current();
    static void SetCurrent(const TavuDefaultHttpHeaders& headers);

    /// The headers for requests to `host`, in this order. A metrics service gets none that identify this installation.
    HeaderTable GetHeaders(const QString& host) const;

    QString clientIdentifier;  ///< of this installation; also the identifier of its own media server
    QString clientCapabilities;
    QString deviceName;
    QString acceptLanguage;
    QString device;
    QString vendor;
    QString model;
    QString platform;
    QString platformVersion;
    QString product;
    QString version;
    QString deviceScreenResolution;
    QString deviceScreenDensity;
    QString provides;

    // Only sent with requests for converted media.
    QString clientPlatform;
    QString clientProfileName;
    DeviceClass deviceClass = DeviceClass::PC;
};

}  // namespace TavuNet
