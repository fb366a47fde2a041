#pragma once

#include <QString>

/// What files are called on the wire, in whichever case their names are written. Empty for unknown ones. Any thread.
namespace TavuNet::MimeType {

/// "video/x-matroska" for "a film.mkv"
QString MimeTypeFromFilename(const QString& name);

// The containers as media servers name them: "mkv". For some types they depend on which of the two one knows.
QString ContainerFromExtension(const QString& extension);
QString ContainerFromMimeType(const QString& mimeType);

}  // namespace TavuNet::MimeType
