#include "MimeType.h"

#include <QFileInfo>

namespace TavuNet::MimeType {

namespace {

struct FileType {
    const char *extensions = "", *mimeType = "", *container = "";
};

constexpr FileType fileTypes[] = {
    {"jpe jpg jpeg thm", "image/jpeg", "jpeg"},
    {"jp2", "image/jp2", ""},
    {"png", "image/png", "png"},
    {"bmp", "image/bmp", "bmp"},
    {"gif", "image/gif", "gif"},
    {"tif tiff", "image/tiff", "tiff"},
    {"svg", "image/svg+xml", ""},
    {"aif aiff", "audio/x-aiff", ""},
    {"m4a", "audio/mp4", "m4a"},
    {"mp3", "audio/mpeg", "mp3"},
    {"mpa mp2", "audio/mpeg", "mpeg"},
    {"wav", "audio/wav", "wav"},
    {"wma", "audio/x-ms-wma", "asf"},
    {"aac", "audio/x-aac", ""},
    {"flac", "audio/flac", "flac"},
    {"flv", "video/x-flv", ""},
    {"mov", "video/quicktime", "mov"},
    {"qt", "video/quicktime", "qt"},
    {"m4v mp4", "video/mp4", "mp4"},
    {"mkv", "video/x-matroska", "mkv"},
    {"webm", "video/webm", "webm"},
    {"avi divx xvid", "video/x-msvideo", "avi"},
    {"mpeg mpg", "video/mpeg", "mpeg"},
    {"wmv", "video/x-ms-wmv", "asf"},
    {"asf", "video/x-ms-asf", "asf"},
    {"wtv", "video/wtv", "wtv"},
    {"ts mpegts", "video/MP2T", "mpegts"},
    {"m3u8", "application/vnd.apple.mpegurl", ""},
    {"htm html", "text/html", ""},
    {"txt", "text/plain", ""},
    {"xml", "text/xml", ""},
    {"css", "text/css", ""},
    {"js", "text/javascript", ""},
};

/// The row for an extension; an empty one for others.
FileType Find(const QString& extension) {
    for (const FileType& type : fileTypes)
        for (const auto known : QLatin1StringView(type.extensions).tokenize(u' ', Qt::SkipEmptyParts))
            if (known.compare(extension, Qt::CaseInsensitive) == 0) return type;
    return {};
}

}  // namespace

QString MimeTypeFromFilename(const QString& name) { return Find(QFileInfo(name).suffix()).mimeType; }
QString ContainerFromExtension(const QString& extension) { return Find(extension).container; }

}  // namespace TavuNet::MimeType
