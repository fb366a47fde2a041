#include "CrashLogLevel.h"

#include <QStringList>

namespace CrashClient {

namespace {

const QStringList names{"debug", "info", "warning", "error", "fatal"};

}  // namespace

QString ToText(CrashLogLevel level) { return names.at(static_cast<int>(level)); }

std::optional<CrashLogLevel> ParseCrashLogLevel(const QString& text) {
    const auto level = names.indexOf(text);
    if (level < 0) return std::nullopt;
    return static_cast<CrashLogLevel>(level);
}

}  // namespace CrashClient
