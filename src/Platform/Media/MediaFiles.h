#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QSize>
#include <QString>

#include <chrono>
#include <optional>

/// What photos and videos on this disk say of themselves, and small pictures of them. Whoever made a file decides what
/// is in it, but not which other files or hosts are read. All of it reads the disk: functions for the thread pool. They
/// fail with a `std::runtime_error` for what they cannot read.
namespace Platform {

struct PhotoFacts {
    QSize size;           ///< as it is stored, which may be turned
    int orientation = 1;  ///< how to turn it, as EXIF counts: 1 is upright, 6 a quarter to the right
    QString title;
    QDateTime taken;  ///< by the clock of the camera; invalid when it does not say
    QString make;     ///< of the camera
    QString model;
    QString sensitivity;  ///< "400"
    QString aperture;     ///< "2.8"
};
PhotoFacts ReadPhotoFacts(const QString& path);

struct VideoFacts {
    struct Track {
        QString codec;    ///< as FFmpeg calls it
        int bitrate = 0;  ///< a second; 0 when the file does not say
    };
    struct Picture : Track {
        QSize size;         ///< as it is stored, which may be turned
        int rotation = 0;   ///< degrees to the right
        double frames = 0;  ///< a second
    };
    struct Sound : Track {
        int channels = 0;
    };

    QString title;
    QString subtitle;
    QDateTime recorded;  ///< invalid when the file does not say
    std::chrono::milliseconds duration{};
    std::optional<Picture> picture;
    std::optional<Sound> sound;
};
VideoFacts ReadVideoFacts(const QString& path);

struct Thumbnail {
    QByteArray file;
    QByteArray mimeType;
};
/// Of a photo, or of a video whose name says so, upright and as large as fits into a square of `size` pixels.
Thumbnail MakeThumbnail(const QByteArray& diskPath, int size);

/// What the user thinks of a file: two for each star, up to 10, and 0 for nothing. It stands beside the contents, where
/// file managers have it, too.
int ReadRating(const QString& path);
/// False when the disk cannot keep it.
bool WriteRating(const QString& path, int rating);

}  // namespace Platform
