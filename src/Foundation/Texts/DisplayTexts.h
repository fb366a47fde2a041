#pragma once

#include <Foundation/Sync/TavuSyncItemMetadataType.h>

#include <QString>

#include <optional>

namespace TavuNet {
class TavuItem;
}

/// Describes values of media and devices in words. Numbers look the same in every language, and a missing value gives
/// an empty text. Any thread.
namespace Tavu {

// For users: sizes and rates.
QString ToFriendlyFileSize(qint64 bytes);
QString ToFriendlyBitrate(std::optional<int> kilobitsPerSecond);

// For users: names. Unknown ones are returned in capitals.
QString ToFriendlyCodecName(const QString& codec);
QString ToFriendlyContainerName(const QString& container);
/// "Movie" for 1, "Movies" for any other count, "Movie(s)" for -1, which means that the count is unknown.
QString ToUnitString(TavuSyncItemMetadataType type, int count);

// For logs and services.
QString ToArchitectureString(const QString& architecture);                ///< "x64" for what the system calls "x86_64"
QString ToTraceString(const QList<std::pair<QString, QString>>& values);  ///< "(name = value, name without value)"
/// The artist of a track; on an album with several artists, the one who plays this track.
QString GetArtist(const TavuNet::TavuItem& track);
/// Identifies a track to the music player process.
QString GetAudioTag(const TavuNet::TavuItem& track);

}  // namespace Tavu
