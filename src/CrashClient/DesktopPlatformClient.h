#pragma once

#include <nlohmann/json_fwd.hpp>

/// Facts about this machine, its connection and our window for crash reports.
namespace CrashClient::DesktopPlatformClient {

constexpr auto platformTag = "uwp";  // the name by which collectors know the application on every system
constexpr auto platformUserAgent = "CrashClient/1.0";

/// Entries with the same key are replaced. A fact that cannot be determined is "Unknown" or left out.
void AppendPlatformTags(nlohmann::ordered_json& tags);
void AppendPlatformExtra(nlohmann::ordered_json& extra);

}  // namespace CrashClient::DesktopPlatformClient
