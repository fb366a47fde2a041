#include "LocalMediaItems.h"

#include "MediaFolder.h"

#include <Net/Http/QueryString.h>
#include <Net/Listener/MimeType.h>
#include <Net/Tracing/Log.h>
#include <Platform/Media/MediaFiles.h>

#include <cmath>

namespace Tavu {

using namespace TavuNet;
using Platform::PhotoFacts;
using Platform::VideoFacts;

namespace {

constexpr Log itemLog{"LocalLibraryRequestHelper"};
constexpr char originallyAvailableDateFormat[] = "yyyy-MM-dd";

/// File names may contain control characters, which XML does not allow.
QString ToXmlText(QString text) {
    for (QChar& character : text)
        if (character.category() == QChar::Other_Control) character = QChar::ReplacementCharacter;
    return text;
}

void SetUnlessEmpty(PropertyContainer& object, std::string_view name, const QString& value) {
    if (!value.isEmpty()) object.Set(name, ToXmlText(value));
}
void SetUnlessZero(PropertyContainer& object, std::string_view name, int value) {
    if (value != 0) object.Set(name, value);
}

void SetDate(TavuItem& item, const QDateTime& date) {
    item.Set("originallyAvailableAt", date.toLocalTime().toString(originallyAvailableDateFormat));
    item.Set("year", date.toLocalTime().date().year());
}

void SetAspectRatio(TavuMedia& media, const QSize& size) {
    if (size.height() > 0) media.Set("aspectRatio", fmt::format("{:.2f}", double(size.width()) / size.height()));
}

/// Ends the address of a picture, so that it changes with the file: clients cache pictures by their address.
QString PictureVersion(const QFileInfo& file) {
    return QStringLiteral("?changed=%1").arg(file.lastModified().toMSecsSinceEpoch());
}

std::shared_ptr<TavuItem> CreateTavuItem(const TavuContainer& container, TavuItemType type, const QFileInfo& file) {
    const bool isVideo = type == TavuItemType::ClipItem;
    const char* prefix =
        isVideo ? LocalMediaItems::LocalVideoRatingKeyPrefix : LocalMediaItems::LocalPhotoRatingKeyPrefix;
    const QString ratingKey = QStringLiteral("%1/%2").arg(prefix, EscapeDataString(file.filePath()));
    const qint64 created = GetCreationDate(file).toSecsSinceEpoch();

    const auto item = std::make_shared<TavuItem>(container, type);
    item->Set("ratingKey", ratingKey);
    item->Set("type", isVideo ? "movie" : "photo");
    item->Set("key", "/library/metadata/" + ratingKey);
    item->Set("thumb", "/library/metadata/" + ratingKey + "/thumb" + PictureVersion(file));
    item->Set("addedAt", created);
    item->Set("updatedAt", created);
    return item;
}

std::shared_ptr<TavuMedia> CreateMedia(TavuItem& item) {
    const auto media = std::make_shared<TavuMedia>();
    item.AddMedia(media);
    return media;
}

std::shared_ptr<TavuPart> CreateMediaPart(TavuMedia& media, const QFileInfo& file) {
    const auto part = std::make_shared<TavuPart>();
    media.AddPart(part);
    part->Set("key", "/library/parts/" + EscapeDataString(file.filePath()));
    part->Set("size", file.size());
    part->Set("file", ToXmlText(file.filePath()));
    part->Set("accessible", true);
    part->Set("exists", true);
    return part;
}

/// 0 for photos that are upright or only mirrored, since clients do not rotate those.
int ToRotationValue(const PhotoFacts& photo) {
    const bool isTurned = photo.orientation == 3 || (photo.orientation >= 5 && photo.orientation <= 8);
    return isTurned ? photo.orientation : 0;
}
int ToRotationValue(const VideoFacts::Picture& picture) {
    return picture.rotation == 90 ? 6 : picture.rotation == 180 ? 3 : picture.rotation == 270 ? 8 : 0;
}

/// Media servers call the codec "dts" "dca".
QString ToCodec(const QString& codec) { return codec == "dts" ? "dca" : codec; }

std::shared_ptr<TavuStream> CreateStream(TavuPart& part, int type, const VideoFacts::Track& track) {
    const auto stream = std::make_shared<TavuStream>();
    part.AddStream(stream);
    stream->Set("streamType", type);
    stream->Set("codec", ToCodec(track.codec));
    SetUnlessZero(*stream, "bitrate", track.bitrate / 1000);
    return stream;
}

void Describe(const VideoFacts::Picture& picture, TavuMedia& media, TavuPart& part) {
    SetUnlessZero(media, "width", picture.size.width());
    SetUnlessZero(media, "height", picture.size.height());
    SetAspectRatio(media, picture.size);
    media.Set("videoResolution",
              MediaResolution{picture.size.width(), picture.size.height()}.ToVideoResolutionString());
    media.Set("videoCodec", ToCodec(picture.codec));

    const auto stream = CreateStream(part, int(TavuStreamType::Video), picture);
    stream->Set("width", picture.size.width());
    stream->Set("height", picture.size.height());
    if (picture.frames > 0) stream->Set("frameRate", std::round(picture.frames * 1000) / 1000);
    SetUnlessZero(*stream, "orientation", ToRotationValue(picture));
}

void Describe(const VideoFacts::Sound& sound, TavuMedia& media, TavuPart& part) {
    SetUnlessZero(media, "audioChannels", sound.channels);
    media.Set("audioCodec", ToCodec(sound.codec));
    SetUnlessZero(*CreateStream(part, int(TavuStreamType::Audio), sound), "channels", sound.channels);
}

}  // namespace

std::shared_ptr<TavuItem> LocalMediaItems::CreatePhotoItem(const TavuContainer& container, const QString& path,
                                                           Facts facts) {
    const QFileInfo file(path);
    std::optional<PhotoFacts> photo;
    try {
        if (facts != Facts::Name) photo = Platform::ReadPhotoFacts(path);
    } catch (const std::exception&) {
        itemLog.Failed("getting image properties for {0}", path);
    }
    const auto item = CreateTavuItem(container, TavuItemType::PhotoItem, file);
    item->Set("title", ToXmlText(photo && !photo->title.isEmpty() ? photo->title : file.completeBaseName()));
    const auto media = CreateMedia(*item);
    if (photo) {
        media->Set("width", photo->size.width());
        media->Set("height", photo->size.height());
        SetAspectRatio(*media, photo->size);
    }
    // Also for PNG files: players use it only to tell photos from other media.
    media->Set("container", "jpeg");
    if (photo && facts == Facts::Complete) {
        SetUnlessEmpty(*media, "make", photo->make);
        SetUnlessEmpty(*media, "model", photo->model);
        SetUnlessEmpty(*media, "aperture", photo->aperture);
        SetUnlessEmpty(*media, "iso", photo->sensitivity);
    }
    const auto part = CreateMediaPart(*media, file);
    part->Set("key", part->Get("key") + PictureVersion(file));
    part->Set("container", "jpeg");
    if (!photo) return item;
    SetUnlessZero(*part, "orientation", ToRotationValue(*photo));
    SetDate(*item, photo->taken.isValid() ? photo->taken : file.lastModified());
    return item;
}

std::shared_ptr<TavuItem> LocalMediaItems::CreateVideoItem(const TavuContainer& container, const QString& path,
                                                           Facts facts) {
    const QFileInfo file(path);
    std::optional<VideoFacts> video;
    try {
        if (facts != Facts::Name) video = Platform::ReadVideoFacts(path);
    } catch (const std::exception&) {
        itemLog.Failed("getting file properties");
    }
    const auto item = CreateTavuItem(container, TavuItemType::ClipItem, file);
    item->Set("title", ToXmlText(video && !video->title.isEmpty() ? video->title : file.completeBaseName()));
    const auto media = CreateMedia(*item);
    const auto part = CreateMediaPart(*media, file);
    if (video) {
        SetUnlessEmpty(*item, "sourceTitle", video->subtitle);
        const qint64 duration = video->duration.count();
        for (PropertyContainer* object : std::initializer_list<PropertyContainer*>{&*item, &*media, &*part})
            object->Set("duration", duration);
        if (duration > 0) media->Set("bitrate", file.size() * 8 / duration);  // kilobits a second
        if (video->picture) Describe(*video->picture, *media, *part);
        if (video->sound) Describe(*video->sound, *media, *part);
    }
    for (PropertyContainer* object : std::initializer_list<PropertyContainer*>{&*media, &*part})
        object->Set("container", MimeType::ContainerFromExtension(file.suffix()));
    SetDate(*item, video && video->recorded.isValid() ? video->recorded : file.lastModified());
    return item;
}

}  // namespace Tavu
