#pragma once

#include <Foundation/Sync/TavuSyncItemMetadataType.h>

#include <QString>

#include <optional>

namespace TavuNet {
class TavuItem;
}

/// Values of media and devices in words. Numbers look the same in every language, and a value that is not there gives
/// an empty text. Any thread.
namespace Tavu {

// For users: sizes and rates.
QString ToFriendlyFileSize(qint64 bytes);
QString ToFriendlyBitrate(std::optional<int> kilobitsPerSecond);

// For users: names. Those that nobody knows come out in capitals.
QString ToFriendlyCodecName(const QString& codec);
QString ToFriendlyContainerName(const QString& container);
/// "Movie" for 1, "Movies" for any other count, "Movie(s)" for -1, when nobody has counted.
QString ToUnitString(TavuSyncItemMetadataType type, int count);

// For logs and services.
QString ToArchitectureString(const QString& architecture);                ///< "x64" for what the system calls "x86_64"
QString ToTraceString(const QList<std::pair<QString, QString>>& values);  ///< "(name = value, name without value)"
/// Who plays a track; on an album of many artists, not whose album it is.
QString GetArtist(const TavuNet::TavuItem& track);
/// By which the background player knows a track again.
QString GetAudioTag(const TavuNet::TavuItem& track);

}  // namespace Tavu
