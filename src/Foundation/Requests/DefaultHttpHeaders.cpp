#include "DefaultHttpHeaders.h"

#include <Foundation/Display/DisplayInfoService.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Net/Http/TavuHeaders.h>
#include <Net/Services/OSVersion.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Log.h>
#include <Platform/Process/DeviceInformation.h>

#include <QLocale>

namespace Tavu {

void SetDefaultHttpHeaders(const Preferences& preferences) {
    using namespace TavuNet;
    Log("AppCore").Info("{0} is {1}", TavuHeaders::XTavuClientIdentifier, preferences.DeviceUuid());
    const auto* display = DisplayInfoService::Current();
    const auto& device = Platform::ThisDevice();

    auto headers = TavuDefaultHttpHeaders::Current();
    headers.clientIdentifier = preferences.DeviceUuid();
    headers.deviceName = preferences.DeviceName();
    headers.provides = GetXTavuProvidesHeader(preferences);
    headers.version = Preferences::Version().toString();
    headers.acceptLanguage = QLocale().bcp47Name();
    headers.deviceScreenResolution = display->ScreenResolution().ToString();
    headers.deviceScreenDensity = QString::number(display->DensityInDpi());
    headers.platformVersion = OSVersion::Get().toString();
    headers.vendor = device.manufacturer;
    headers.model = device.model;
    headers.device = ToArchitectureString(device.architecture);

    // By these values servers choose how they convert media. They know desktops only under this name.
    headers.deviceClass = DeviceClass::PC;
    headers.product = "Tavu for Windows";
    headers.platform = headers.clientPlatform = "Windows";
    headers.clientProfileName = "Windows 10 Desktop";
    headers.clientCapabilities =
        "protocols=http-live-streaming,http-mp4-streaming,http-mp4-video,http-video;"
        "videoDecoders=h264{profile:high&resolution:1080&level:51};"
        "audioDecoders=aac{channels:6},mp3,ac3{channels:6},eac3{channels:8}";

    TavuDefaultHttpHeaders::SetCurrent(headers);
    CrashReportHelper::SetDefaultTagValue("Screen Resolution", headers.deviceScreenResolution);
}

QString GetXTavuProvidesHeader(const Preferences& preferences) {
    QStringList provides{"controller", "sync-target"};
    if (preferences.ListenForRemoteControlCommands()) provides << "player" << "pubsub-player";
    if (preferences.ActAsSecondaryServer()) provides << "server";
    return provides.join(',');
}

}  // namespace Tavu
