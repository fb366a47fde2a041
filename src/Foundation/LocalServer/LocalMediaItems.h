#pragma once

#include <Net/Model/TavuContainer.h>

#include <QFileInfo>

/// How a photo or video on this disk becomes an item of the library. All of it reads the disk: for the thread pool.
namespace Tavu::LocalMediaItems {

// How items are called: "localPhoto/%2Fhome%2Fjane%2FPictures%2Fharbour.jpg".
inline constexpr char LocalPhotoRatingKeyPrefix[] = "localPhoto";
inline constexpr char LocalVideoRatingKeyPrefix[] = "localVideo";

/// What an item says of its file.
enum class Facts {
    Name,     ///< and size and date, for which nobody opens it
    Media,    ///< also what is in it
    Complete  ///< also the camera, for who looks at one photo
};

// With all but its rating, in `container`. What cannot be read is logged and left out: also a damaged file is an item.
std::shared_ptr<TavuNet::TavuItem> CreatePhotoItem(const TavuNet::TavuContainer& container, const QString& path,
                                                   Facts facts);
std::shared_ptr<TavuNet::TavuItem> CreateVideoItem(const TavuNet::TavuContainer& container, const QString& path,
                                                   Facts facts);

}  // namespace Tavu::LocalMediaItems
