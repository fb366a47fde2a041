#pragma once

#include "StreamDataSource.h"

#include <Net/Model/TavuItem.h>

/// The sound and subtitles of a video, as pages and players offer them.
namespace Tavu {

/// The streams of the first part. Empty without parts.
std::vector<std::shared_ptr<TavuNet::TavuStream>> GetStreams(const TavuNet::TavuMedia& media,
                                                             TavuNet::TavuStreamType type);
/// The selected stream of the first part; null when there is none.
std::shared_ptr<TavuNet::TavuStream> GetSelectedStream(const TavuNet::TavuMedia& media, TavuNet::TavuStreamType type);

/// Whether all files of an item offer the same languages and channels, so that one choice holds for all.
bool AreStreamsEquivalent(const TavuNet::TavuItem& item, TavuNet::TavuStreamType type);

/// Whether people can choose a stream before playback. Old servers keep one choice for all parts.
bool CanSetStreams(const TavuNet::TavuItem& item, TavuNet::TavuStreamType type);
/// Whether people can choose streams during playback.
bool CanSetStreams(const TavuNet::TavuItem& item);

/// The lines of the menu; that for subtitles begins with "None". A user who may not choose, as on a shared server that
/// does not tell its users apart, gets only the selected stream.
std::vector<std::shared_ptr<StreamDataSource>> GetStreamDataSources(const TavuNet::TavuMedia& media,
                                                                    TavuNet::TavuStreamType type);

}  // namespace Tavu
