#pragma once

#include <Net/Model/TavuContainer.h>

#include <QFileInfo>

/// Turns photos and videos on this disk into items of the library. These functions read the disk, so they belong on the
/// thread pool.
namespace Tavu::LocalMediaItems {

// The prefixes of rating keys like "localPhoto/%2Fhome%2Fjane%2FPictures%2Fharbour.jpg".
inline constexpr char LocalPhotoRatingKeyPrefix[] = "localPhoto";
inline constexpr char LocalVideoRatingKeyPrefix[] = "localVideo";

/// How much an item tells about its file.
enum class Facts {
    Name,     ///< its name, size and date, for which it need not be opened
    Media,    ///< also its dimensions, duration and codecs
    Complete  ///< also the camera, for the details of a single photo
};

// Everything but the rating. What cannot be read is logged and left out, so a damaged file is an item, too.
std::shared_ptr<TavuNet::TavuItem> CreatePhotoItem(const TavuNet::TavuContainer& container, const QString& path,
                                                   Facts facts);
std::shared_ptr<TavuNet::TavuItem> CreateVideoItem(const TavuNet::TavuContainer& container, const QString& path,
                                                   Facts facts);

}  // namespace Tavu::LocalMediaItems
