#include "LogIdentifier.h"

#include <array>

namespace TavuNet {

namespace {

struct LogOfProcess {
    const char* process;
    std::optional<int> index;  ///< of the file that others may read
};

/// In the order of the enumeration.
constexpr std::array<LogOfProcess, 10> logs{{
    {"Tavu", 0},
    {"Tavu", 1},
    {"LiveTileBackgroundTask", 0},
    {"LiveTileBackgroundTask", 1},
    {"CameraUploadBackgroundTask", 0},
    {"CameraUploadBackgroundTask", 1},
    {"VoiceCommandBackgroundTask", {}},
    {"TavuBackgroundAudioPlayer", 0},
    {"TavuBackgroundAudioPlayer", 1},
    {"ShareTarget", {}},
}};

LogOfProcess FindLog(LogIdentifier identifier) {
    const auto number = static_cast<std::size_t>(identifier);
    return number < logs.size() ? logs[number] : LogOfProcess{"", {}};
}

}  // namespace

std::span<const LogIdentifier> GetLogIdentifiers() {
    using enum LogIdentifier;
    static constexpr std::array identifiers{
        Tavu,
        TavuPrevious,
        CameraUploadBackgroundTask,
        CameraUploadBackgroundTaskPrevious,
        LiveTileBackgroundTask,
        LiveTileBackgroundTaskPrevious,
        TavuBackgroundAudioPlayer,
        TavuBackgroundAudioPlayerPrevious,
    };
    return identifiers;
}

QString GetProcessName(LogIdentifier identifier) { return QLatin1String(FindLog(identifier).process); }

std::optional<QString> GetLog(LogIdentifier identifier) {
    const LogOfProcess log = FindLog(identifier);
    return log.index ? std::optional(GetFilename(QLatin1String(log.process), *log.index)) : std::nullopt;
}

QString GetFilename(const QString& baseName, int index) {
    const QString current = baseName + QStringLiteral(".log");
    return index == 0 ? current : current + QLatin1Char('.') + QString::number(index);
}

}  // namespace TavuNet
