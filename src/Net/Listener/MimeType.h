#pragma once

#include <QString>

/// Types of files, as HTTP and media servers name them. They follow from the ending of the file's name, in upper or
/// lower case; empty for an unknown one. Any thread.
namespace TavuNet::MimeType {

/// "video/x-matroska" for "a film.mkv"
QString MimeTypeFromFilename(const QString& name);

/// The container as media servers name it: "mkv".
QString ContainerFromExtension(const QString& extension);

}  // namespace TavuNet::MimeType
