#include "TavuDefaultHttpHeaders.h"

#include "TavuHeaders.h"

#include <Net/Account/MyTavuHosts.h>
#include <Net/Tracing/Invariant.h>

#include <mutex>

namespace TavuNet {

namespace {

std::mutex headersMutex;
TavuDefaultHttpHeaders currentHeaders;

}  // namespace

TavuDefaultHttpHeaders TavuDefaultHttpHeaders::Current() {
    std::scoped_lock lock(headersMutex);
    return currentHeaders;
}

void TavuDefaultHttpHeaders::SetCurrent(const TavuDefaultHttpHeaders& headers) {
    std::scoped_lock lock(headersMutex);
    currentHeaders = headers;
}

HeaderTable TavuDefaultHttpHeaders::GetHeaders(const QString& host) const {
    using namespace TavuHeaders;
    Invariant::Assert(!clientPlatform.isEmpty(), "the default headers are set before the first request");
    HeaderTable headers;
    const auto add = [&](const char* name, const QString& value) { headers.Append(name, value.toUtf8()); };
    const auto addKnown = [&](const char* name, const QString& value) {
        if (!value.isEmpty()) add(name, value);
    };

    const bool isMetricsHost = MyTavuHosts::IsMetricsHost(host);
    if (!isMetricsHost) {
        add(XTavuClientIdentifier, clientIdentifier);
        add(XTavuClientCapabilities, clientCapabilities);
        add(XTavuDeviceName, deviceName);
        add("Accept-Language", acceptLanguage);
    }
    add(XTavuDevice, device);
    add(XTavuVendor, vendor);
    add(XTavuModel, model);
    add(XTavuPlatform, platform);
    add(XTavuPlatformVersion, platformVersion);
    add(XTavuProduct, product);
    add(XTavuVersion, version);
    if (isMetricsHost) {
        addKnown(XTavuDeviceScreenResolution, deviceScreenResolution);
        addKnown(XTavuDeviceScreenDensity, deviceScreenDensity);
    }
    if (MyTavuHosts::IsAuthenticatedMyTavuHost(host)) add(XTavuProvides, provides);
    return headers;
}

}  // namespace TavuNet
