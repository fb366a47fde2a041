#pragma once

#include <QString>

#include <optional>
#include <span>

namespace TavuNet {

/// Which process writes a log file. The "Previous" ones name the newest older file of a process, for reading.
enum class LogIdentifier {
    Tavu = 0,
    TavuPrevious = 1,
    LiveTileBackgroundTask = 2,
    LiveTileBackgroundTaskPrevious = 3,
    CameraUploadBackgroundTask = 4,
    CameraUploadBackgroundTaskPrevious = 5,
    VoiceCommandBackgroundTask = 6,
    TavuBackgroundAudioPlayer = 7,
    TavuBackgroundAudioPlayerPrevious = 8,
    ShareTarget = 9,
};

/// The logs that may be read, whether their files exist or not.
std::span<const LogIdentifier> GetLogIdentifiers();

/// "Tavu", also for `TavuPrevious`. Empty for an unknown number.
QString GetProcessName(LogIdentifier identifier);

/// "Tavu.log", and "Tavu.log.1" for `TavuPrevious`. None for the voice commands and shared links, whose logs are not
/// given out.
std::optional<QString> GetLog(LogIdentifier identifier);

/// "Tavu.log" for index 0, "Tavu.log.2" for index 2.
QString GetFilename(const QString& baseName, int index);

}  // namespace TavuNet
