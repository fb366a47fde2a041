#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QSize>
#include <QString>

#include <chrono>
#include <optional>

/// Metadata, thumbnails and ratings of photos and videos on this disk. The content of a file cannot make these
/// functions read other files or hosts. They read the disk, so they are for the thread pool, and fail with a
/// `std::runtime_error` for a file that they cannot read.
namespace Platform {

struct PhotoFacts {
    QSize size;           ///< as stored, before any rotation
    int orientation = 1;  ///< the rotation as an EXIF number: 1 is upright, 6 a quarter turn to the right
    QString title;
    QDateTime taken;  ///< local time of the camera; invalid when unknown
    QString make;     ///< of the camera
    QString model;
    QString sensitivity;  ///< "400"
    QString aperture;     ///< "2.8"
};
PhotoFacts ReadPhotoFacts(const QString& path);

struct VideoFacts {
    struct Track {
        QString codec;    ///< FFmpeg's name for it
        int bitrate = 0;  ///< bits per second; 0 when unknown
    };
    struct Picture : Track {
        QSize size;         ///< as stored, before any rotation
        int rotation = 0;   ///< degrees to the right
        double frames = 0;  ///< per second
    };
    struct Sound : Track {
        int channels = 0;
    };

    QString title;
    QString subtitle;
    QDateTime recorded;  ///< invalid when unknown
    std::chrono::milliseconds duration{};
    std::optional<Picture> picture;
    std::optional<Sound> sound;
};
VideoFacts ReadVideoFacts(const QString& path);

struct Thumbnail {
    QByteArray file;
    QByteArray mimeType;
};
enum class ThumbnailFit {
    Within,   ///< as large as fits into the square
    Covering  ///< also sharp in a tile, which crops it: the shorter edge of a panorama is half as long as the square
};
/// A thumbnail of a photo, or of a video if the file name says so, upright and for a square of `size` pixels.
Thumbnail MakeThumbnail(const QByteArray& diskPath, int size, ThumbnailFit fit);

/// The user's rating of a file: two for each star, up to 10, and 0 for none. It is an extended attribute, which file
/// managers use, too.
int ReadRating(const QString& path);
/// False when the file system cannot store it.
bool WriteRating(const QString& path, int rating);

}  // namespace Platform
