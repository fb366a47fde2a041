#pragma once

#include <QImageReader>
#include <QSemaphore>

/// Bounds what the pictures of strangers cost. A file of a few bytes may claim to be 250 million pixels, and decoding
/// can take half a gigabyte, however small the result will be.
namespace Platform {

/// True for a file that is far too short for its picture.
bool IsPictureMissing(const QImageReader& reader);

/// Waits until there is room to decode the picture: together, those under way may have 100 million pixels. The room is
/// taken for as long as the returned object lives, which has to outlive the reader, because that keeps its memory until
/// then. Call this when the size to decode is set, on the thread pool, which runs other work meanwhile.
[[nodiscard]] QSemaphoreReleaser WaitForTurnToDecode(const QImageReader& reader);

}  // namespace Platform
