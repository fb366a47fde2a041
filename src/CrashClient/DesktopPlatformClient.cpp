#include "DesktopPlatformClient.h"

#include "ShellSnapshot.h"

#include <Platform/Network/NetworkInformation.h>
#include <Platform/Process/DeviceInformation.h>

#include <fmt/format.h>
#include <nlohmann/json.hpp>

#include <QCoreApplication>
#include <QLocale>
#include <QThread>

#include <array>

namespace CrashClient::DesktopPlatformClient {

namespace {

using Json = nlohmann::ordered_json;

std::string OrUnknown(const QString& fact) { return fact.isEmpty() ? "Unknown" : fact.toStdString(); }

/// None on a thread without a window.
std::optional<ShellSnapshot> Shell() try {
    const auto* application = QCoreApplication::instance();
    if (!application || application->thread() != QThread::currentThread() || !takeShellSnapshot) return std::nullopt;
    return takeShellSnapshot();
} catch (...) {  // the shell may be the very thing that is broken
    return std::nullopt;
}

std::string GetInternetConnectivityStatus(const std::optional<Platform::ConnectionProfile>& profile) {
    if (!profile) return "No Connection";
    constexpr std::array levels{"None", "LocalAccess", "ConstrainedInternetAccess", "InternetAccess"};
    return levels.at(static_cast<std::size_t>(profile->connectivity));
}

void AppendConnection(Json& extra) try {
    for (const char* fact : {"Connection Type", "Internet Provider ID", "Signal Strength"}) extra[fact] = "Unknown";
    const auto* network = Platform::NetworkInformation::Current();
    if (!network) return;
    const auto profile = network->InternetConnectionProfile();
    extra["Connection Type"] = GetInternetConnectivityStatus(profile);
    if (profile && profile->serviceProviderId) extra["Internet Provider ID"] = OrUnknown(*profile->serviceProviderId);
    if (profile && profile->signalBars) extra["Signal Strength"] = std::to_string(*profile->signalBars);
} catch (...) {  // the other facts stay "Unknown"
}

}  // namespace

void AppendPlatformTags(Json& tags) {
    const auto shell = Shell();
    const auto& device = Platform::ThisDevice();
    tags["Source Page"] = OrUnknown(shell ? shell->sourcePage : QString());
    tags["OS Version"] = OrUnknown(device.systemName);
    tags["Device Category"] = OrUnknown(device.category);
    tags["Device Manufacturer"] = OrUnknown(device.manufacturer);
    tags["Device Model"] = OrUnknown(device.model);
    tags["Language"] = OrUnknown(QLocale().uiLanguages().value(0));
    tags["App Version"] = TAVU_VERSION;
    tags["Device Family Version"] = OrUnknown(QSysInfo::kernelVersion());
    tags["Device Family"] = "Linux.Desktop";
}

void AppendPlatformExtra(Json& extra) {
    const auto shell = Shell();
    if (shell) {
        Json& backStack = extra["Back Stack"] = Json::array();
        for (const auto& [page, parameter] : shell->backStack)
            backStack.push_back({{"Key", page.toStdString()}, {"Value", parameter.toStdString()}});
        extra["Window Size"] = fmt::format("{}x{}", shell->windowSize.width(), shell->windowSize.height());
    }
    AppendConnection(extra);
    if (shell) {
        extra["Screen Orientation"] = shell->windowSize.height() > shell->windowSize.width() ? 1 : 0;
        extra["Is Full Screen"] = shell->isFullScreen;
    }
}

}  // namespace CrashClient::DesktopPlatformClient
