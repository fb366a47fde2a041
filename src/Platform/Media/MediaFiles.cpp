#include "MediaFiles.h"

#include "Mpv.h"
#include "PictureDecoding.h"

#include <QBuffer>
#include <QDeadlineTimer>
#include <QFile>
#include <QImageReader>
#include <QTransform>

#include <exiv2/exiv2.hpp>

#include <stdexcept>

#include <fcntl.h>
#include <sys/xattr.h>

namespace Platform {

namespace {

constexpr char ratingName[] = "user.baloo.rating";

template <class Data, class Entry>
QString TextOf(const Data& data, const Entry& entry) {
    return entry == data.end() ? QString() : QString::fromStdString(entry->print()).remove(QChar(0)).trimmed();
}

/// The title that people gave to the photo. (The description often holds the name of the camera.)
QString TitleOf(const Exiv2::Image& photo) {
    const auto& exif = photo.exifData();
    const auto& xmp = photo.xmpData();
    const auto title = xmp.findKey(Exiv2::XmpKey("Xmp.dc.title"));
    if (title != xmp.end() && title->count() > 0) {  // one for each language
        const auto* texts = dynamic_cast<const Exiv2::LangAltValue*>(&title->value());
        return QString::fromStdString(texts ? texts->value_.begin()->second : title->toString()).trimmed();
    }
    return TextOf(exif, exif.findKey(Exiv2::ExifKey("Exif.Image.XPTitle")));
}

/// A video that is opened for its metadata or one picture, and not played.
class PausedVideo {
public:
    PausedVideo(const QByteArray& diskPath, Mpv::Options options) : player_(Mpv::Open(Complete(std::move(options)))) {
        // Other formats may be lists of files and hosts, whatever the name of the file.
        Command({"loadfile", diskPath, "replace", "demuxer=lavf,demuxer-lavf-format=mov"});
        WaitFor(MPV_EVENT_FILE_LOADED);
    }

    void WaitFor(mpv_event_id wanted) {
        Wait([wanted](const mpv_event& event) { return event.event_id == wanted; });
    }

    QVariant Ask(const char* property) {
        library_.get_property_async(player_.get(), ++question_, property, MPV_FORMAT_NODE);
        return Answer();
    }

    QVariant Command(const std::vector<QByteArray>& words) {
        std::vector<const char*> texts;
        for (const QByteArray& word : words) texts.push_back(word.constData());
        texts.push_back(nullptr);
        library_.command_async(player_.get(), ++question_, texts.data());
        return Answer();
    }

private:
    static Mpv::Options Complete(Mpv::Options options) {
        for (const auto* option : {"vo", "ao"}) options.emplace_back(option, "null");
        options.emplace_back("pause", "yes");
        return options;
    }

    QVariant Answer() {
        QVariant answer;
        Wait([&](const mpv_event& event) {
            if (event.reply_userdata != question_) return false;
            if (event.error >= 0) answer = Mpv::Value(event);
            return true;
        });
        return answer;
    }

    template <class IsWanted>
    void Wait(IsWanted isWanted) {
        while (!deadline_.hasExpired()) {
            const mpv_event& event = *library_.wait_event(player_.get(), double(deadline_.remainingTime()) / 1000);
            if (isWanted(event)) return;
            if (event.event_id == MPV_EVENT_END_FILE) throw std::runtime_error("This is no video");
        }
        throw std::runtime_error("The video takes too long");
    }

    const MpvLibrary& library_ = *MpvLibrary::Get();
    const Mpv::Handle player_;
    const QDeadlineTimer deadline_{10'000};
    quint64 question_ = 0;
};

/// Never larger than the picture itself.
QSize SizeOfThumbnail(const QSize& whole, int size, ThumbnailFit fit) {
    constexpr int longestPanorama = 8;  // times as long as the square
    if (whole.isEmpty()) return whole;
    const auto [shorter, longer] = std::minmax({double(whole.width()), double(whole.height())});
    const double longest = fit == ThumbnailFit::Within ? size : size / 2. * longer / shorter;
    const int edge = int(std::clamp<double>(longest, size, size * longestPanorama));
    return longer <= edge ? whole : whole.scaled(edge, edge, Qt::KeepAspectRatio).expandedTo({1, 1});
}

QImage DrawPhoto(const QByteArray& diskPath, int size, ThumbnailFit fit) {
    QFile file;
    file.open(::open(diskPath.constData(), O_RDONLY | O_CLOEXEC), QIODevice::ReadOnly, QFile::AutoCloseHandle);
    QSemaphoreReleaser turn;
    QImageReader reader(&file);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true);
    if (reader.format() != "jpeg" && reader.format() != "png") throw std::runtime_error("This is no photo");
    const QSize whole = reader.size();
    if (const QSize wanted = SizeOfThumbnail(whole, size, fit); wanted != whole) reader.setScaledSize(wanted);
    if (IsPictureMissing(reader)) throw std::runtime_error("The photo is incomplete");
    turn = WaitForTurnToDecode(reader);
    QImage photo = reader.read();
    if (photo.isNull()) throw std::runtime_error(reader.errorString().toStdString());
    return photo;
}

QImage DrawVideo(const QByteArray& diskPath, int size, ThumbnailFit fit) {
    // The first pictures of a video are often black.
    PausedVideo video(diskPath,
                      {{"aid", "no"}, {"start", "10%"}, {"hr-seek", "no"}, {"vf", Mpv::FilterForProcessor()}});
    video.WaitFor(MPV_EVENT_PLAYBACK_RESTART);
    const QVariantMap shot = video.Command({"screenshot-raw", "video"}).toMap();
    const QByteArray pixels = shot.value("data").toByteArray();
    const QSize whole(shot.value("w").toInt(), shot.value("h").toInt());
    const int stride = shot.value("stride").toInt();
    if (whole.isEmpty() || pixels.size() < qsizetype(stride) * whole.height())
        throw std::runtime_error("The video has no pictures");
    const QImage picture(reinterpret_cast<const uchar*>(pixels.constData()), whole.width(), whole.height(), stride,
                         QImage::Format_RGB32);
    // An image that has this size already would still refer to `pixels`, which are deleted here.
    return picture.scaled(SizeOfThumbnail(whole, size, fit), Qt::IgnoreAspectRatio, Qt::SmoothTransformation).copy();
}

}  // namespace

PhotoFacts ReadPhotoFacts(const QString& path) {
    const auto photo = Exiv2::ImageFactory::open(QFile::encodeName(path).toStdString());
    photo->readMetadata();
    const Exiv2::ExifData& exif = photo->exifData();
    const auto orientation = Exiv2::orientation(exif);
    return {
        .size = {photo->pixelWidth(), photo->pixelHeight()},
        .orientation = orientation == exif.end() ? 1 : int(orientation->toLong()),
        .title = TitleOf(*photo),
        .taken = QDateTime::fromString(TextOf(exif, Exiv2::dateTimeOriginal(exif)), "yyyy:MM:dd HH:mm:ss"),
        .make = TextOf(exif, Exiv2::make(exif)),
        .model = TextOf(exif, Exiv2::model(exif)),
        .sensitivity = TextOf(exif, Exiv2::isoSpeed(exif)),
        .aperture = TextOf(exif, Exiv2::fNumber(exif)),
    };
}

VideoFacts ReadVideoFacts(const QString& path) {
    PausedVideo video(QFile::encodeName(path), {{"track-auto-selection", "no"}});
    const auto tags = video.Ask("metadata").toMap();
    VideoFacts facts;
    facts.title = tags.value("title").toString();
    facts.subtitle = tags.value("subtitle").toString();
    facts.recorded = QDateTime::fromString(tags.value("creation_time").toString(), Qt::ISODateWithMs);
    facts.duration = std::chrono::milliseconds(std::llround(video.Ask("duration").toDouble() * 1000));
    for (const QVariant& entry : video.Ask("track-list").toList()) {
        const QVariantMap track = entry.toMap();
        const auto number = [&](const char* name) { return track.value(name).toInt(); };
        const VideoFacts::Track common{track.value("codec").toString(), number("demux-bitrate")};
        if (track.value("type") == "video" && !facts.picture && !track.value("albumart").toBool())
            facts.picture = {common,
                             {number("demux-w"), number("demux-h")},
                             number("demux-rotation"),
                             track.value("demux-fps").toDouble()};
        if (track.value("type") == "audio" && !facts.sound) facts.sound = {common, number("demux-channel-count")};
    }
    return facts;
}

Thumbnail MakeThumbnail(const QByteArray& diskPath, int size, ThumbnailFit fit) {
    const QByteArray name = diskPath.toLower();
    const bool isVideo = name.endsWith(".mp4") || name.endsWith(".m4v") || name.endsWith(".mov");
    const QImage picture = isVideo ? DrawVideo(diskPath, size, fit) : DrawPhoto(diskPath, size, fit);
    Thumbnail thumbnail;
    QBuffer file(&thumbnail.file);
    file.open(QIODevice::WriteOnly);
    const bool isSeeThrough = picture.hasAlphaChannel();
    thumbnail.mimeType = isSeeThrough ? "image/png" : "image/jpeg";
    if (!picture.save(&file, isSeeThrough ? "png" : "jpeg", isSeeThrough ? -1 : 85))
        throw std::runtime_error("The picture cannot be written");
    return thumbnail;
}

int ReadRating(const QString& path) {
    char text[8];
    const ssize_t size = ::getxattr(QFile::encodeName(path), ratingName, text, sizeof text);
    return std::clamp(QByteArray(text, std::max<ssize_t>(size, 0)).toInt(), 0, 10);
}

bool WriteRating(const QString& path, int rating) {
    const QByteArray file = QFile::encodeName(path);
    if (rating == 0) return ::removexattr(file, ratingName) == 0 || errno == ENODATA;
    const QByteArray text = QByteArray::number(rating);
    return ::setxattr(file, ratingName, text.constData(), std::size_t(text.size()), 0) == 0;
}

}  // namespace Platform
