#pragma once

#include <QString>

/// What files are called on the wire, in whichever case their names are written. Empty for unknown ones. Any thread.
namespace TavuNet::MimeType {

/// "video/x-matroska" for "a film.mkv"
QString MimeTypeFromFilename(const QString& name);

/// The container as media servers name it: "mkv".
QString ContainerFromExtension(const QString& extension);

}  // namespace TavuNet::MimeType
