#pragma once

#include <nlohmann/json_fwd.hpp>

/// What a report says of this machine, its connection and our window.
namespace CrashClient::DesktopPlatformClient {

constexpr auto platformTag = "uwp";  // what collectors know the application by, wherever it runs
constexpr auto platformUserAgent = "CrashClient/1.0";

/// Entries with the same key are replaced. A fact that cannot be had reads "Unknown" or is left out.
void AppendPlatformTags(nlohmann::ordered_json& tags);
void AppendPlatformExtra(nlohmann::ordered_json& extra);

}  // namespace CrashClient::DesktopPlatformClient
