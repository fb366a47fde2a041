#pragma once

#include <QString>

#include <optional>

namespace CrashClient {

enum class CrashLogLevel { Debug = 0, Info = 1, Warning = 2, Error = 3, Fatal = 4 };

/// As a report names it: "error".
QString ToText(CrashLogLevel level);
std::optional<CrashLogLevel> ParseCrashLogLevel(const QString& text);

}  // namespace CrashClient
