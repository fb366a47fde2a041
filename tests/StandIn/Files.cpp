#include "Files.h"

#include "FilmClock.h"
#include "Matroska.h"

#include <Async/Clock.h>
#include <Support/Places.h>

#include <QFileInfo>
#include <QImageReader>
#include <QPainter>

#include <algorithm>

namespace StandIn {

QString PictureOf(Item item) {
    if (const auto file = item.attribute("file")) return QString::fromUtf8(file.value());
    const QByteArray type = Text(item, "type"), picture = Text(item, type == "movie" ? "art" : "thumb");
    return SourceFile("tests/StandIn/library") + picture.mid(picture.indexOf("/pictures/") + 9);
}

namespace {

using std::chrono::milliseconds;
using std::chrono::seconds;

int StreamTypeOf(Item stream) { return stream.attribute("streamType").as_int(); }

void Replace(Item element, const char* name, const QByteArray& value) {
    element.remove_attribute(name);
    Add(element, {{name, value}});
}

/// The bitrate of a film of this height, in kbit/s.
int BitrateOf(int height) {
    return height > 1080 ? 16'000 : height > 720 ? 8'000 : height > 540 ? 3'000 : height > 400 ? 2'000 : 1'000;
}

/// Each run of ffmpeg makes so much of a film. Devices download small films at once, so these have longer pieces.
seconds PieceDuration(const Footage& footage) { return footage.isSmall ? seconds(120) : Studio::pieceDuration; }

qint64 PieceSize(int bitrate, seconds duration) { return bitrate * 1000 / 8 * duration.count(); }

/// The bytes of an mp3 frame, which lasts 24 ms.
qint64 FrameSize(int bitrate) { return bitrate * 24 / 8; }

qint64 SizeOf(Item item, int bitrate, milliseconds duration) {
    const QByteArray type = Text(item, "type");
    if (type == "photo") return QFileInfo(PictureOf(item)).size();
    if (const auto source = item.attribute("source")) return QFileInfo(QString::fromUtf8(source.value())).size();
    if (type == "track") return duration / milliseconds(24) * FrameSize(bitrate);
    const auto pieces = (duration + Studio::pieceDuration - milliseconds(1)) / Studio::pieceDuration;
    return Matroska::headSize + pieces * PieceSize(bitrate, Studio::pieceDuration);
}

void CompleteStream(Item stream, Item media, Item item, int partId) {
    const QByteArray id = Number(partId * 10 + stream.attribute("index").as_int());
    Replace(stream, "id", id);
    const int type = StreamTypeOf(stream);
    if (type == Video)
        Add(stream, {{"width", Text(media, "width")},
                     {"height", Text(media, "height")},
                     {"bitrate", Number(PictureBitrate(media.attribute("bitrate").as_int()))},
                     {"frameRate", Number(picturesPerSecond)}});
    if (type == Audio && Text(item, "type") == "track") Replace(stream, "bitrate", Text(media, "bitrate"));
    const Item choice = item.find_child([&](Item child) {
        return child.attribute("part").as_int() == partId && child.attribute("streamType").as_int() == type;
    });
    if (choice) Replace(stream, "selected", Text(choice, "stream") == id ? "1" : "");
}

/// The element of <Files> that describes this kind of file; without a kind, the one for items of this type.
Item ModelOf(Item item, const QByteArray& kind) {
    return item.root().first_child().child("Files").find_child([&](Item media) {
        return kind.isEmpty() ? Text(media, "for").split(' ').contains(Text(item, "type"))
                              : Text(media, "name") == kind;
    });
}

Item AddVersion(pugi::xml_node element, Item model, Item item, int height) {
    Item media = element.append_child("Media");
    for (const auto& attribute : model.attributes()) media.append_copy(attribute);
    for (const char* own : {"for", "name"}) media.remove_attribute(own);
    Add(media, {{"duration", Text(item, "duration")}});
    if (height) {
        Replace(media, "width", Number(height * 16 / 9));
        Replace(media, "height", Number(height));
    }
    if (media.attribute("videoCodec")) {
        height = media.attribute("height").as_int();
        Add(media,
            {{"videoResolution", height == 2160 ? "4k" : Number(height)}, {"bitrate", Number(BitrateOf(height))}});
    }
    if (const auto bitrate = item.parent().attribute("bitrate")) Replace(media, "bitrate", bitrate.value());
    return media;
}

void AddParts(Item media, Item model, Item item, int id, ItemWriter::Detail detail) {
    const auto models = model.children("Part");
    const auto count = std::distance(models.begin(), models.end());
    const milliseconds duration(media.attribute("duration").as_llong());
    milliseconds rest = duration;
    for (Item partModel : models) {
        Item part = media.append_child("Part");
        for (const auto& attribute : partModel.attributes()) part.append_copy(attribute);
        // Parts last whole seconds; the last one takes the rest.
        const milliseconds length =
            partModel.next_sibling("Part") ? std::chrono::floor<seconds>(duration / count) : rest;
        rest -= length;
        Add(part, {{"id", Number(id)},
                   {"key", "/library/parts/" + Number(id) + "/file." + Text(part, "container")},
                   {"duration", Number(length.count())},
                   {"size", Number(SizeOf(item, media.attribute("bitrate").as_int(), length))}});
        if (detail == ItemWriter::Whole) {
            for (Item stream : partModel.children()) CompleteStream(part.append_copy(stream), media, item, id);
            if (item.child("Lyrics"))
                Add(part.append_child("Stream"), {{"id", Number(id * 10 + 9)},
                                                  {"streamType", "4"},
                                                  {"format", "lrc"},
                                                  {"key", "/library/streams/" + Text(item, "ratingKey")}});
        }
        ++id;
    }
}

/// A film file that is on no disk: each piece is made when a player reads it.
class FilmFile : public HttpContent, public Async::Object {
public:
    FilmFile(std::shared_ptr<Studio> studio, const MediaPart& part, Footage footage, qint64 size)
        : studio_(std::move(studio)),
          footage_(std::move(footage)),
          begin_(part.Begin()),
          duration_(part.Duration()),
          pieceDuration_(PieceDuration(footage_)),
          size_(size),
          pieceSize_(PieceSize(footage_.bitrate, pieceDuration_)) {}

    Async::Task<std::optional<qint64>> SizeAsync(std::stop_token) override { co_return size_; }

    Async::Task<QByteArray> ReadAsync(qint64 position, qint64 limit, std::stop_token token) override {
        if (position < Matroska::headSize) {
            if (head_.isEmpty()) {
                static_cast<void>(MakeAsync(0, token));  // begins the first piece meanwhile
                const QByteArray piece =
                    co_await studio_->FilmAsync(footage_, begin_, {}, seconds(1), "matroska", token);
                head_ = Matroska::Head(piece, duration_, pieceDuration_, pieceSize_);
            }
            co_return head_.mid(position, limit);
        }
        const qint64 place = position - Matroska::headSize;
        if (const qint64 piece = place / pieceSize_; piece != piece_) {
            co_await KeepPaceAsync(token);
            piece_ = piece;
            bytes_ = Matroska::Piece(co_await MakeAsync(piece, token), pieceSize_);
            isNextBegun_ = false;
        }
        // A player that has read half of a piece soon needs the next one.
        if (!isNextBegun_ && place % pieceSize_ > pieceSize_ / 2 && position + pieceSize_ < size_) {
            isNextBegun_ = true;
            static_cast<void>(MakeAsync(piece_ + 1, token));
        }
        co_return bytes_.mid(place % pieceSize_, limit);
    }

private:
    Async::Task<QByteArray> MakeAsync(qint64 piece, std::stop_token token) {
        const seconds begin = piece * pieceDuration_;
        return studio_->FilmAsync(footage_, begin_ + begin, begin, std::min(pieceDuration_, duration_ - begin),
                                  "matroska", token);
    }

    /// Players read far ahead. After its beginning, the film is read at most eight times as fast as it plays, as over a
    /// real disk and network.
    Async::Task<> KeepPaceAsync(std::stop_token token) {
        if (!footage_.isSmall && ++count_ > 4) co_await Async::Delay(Studio::pieceDuration / 8, token);
    }

    const std::shared_ptr<Studio> studio_;
    const Footage footage_;
    const seconds begin_, duration_, pieceDuration_;
    const qint64 size_, pieceSize_;
    QByteArray head_, bytes_;
    qint64 piece_ = -1;
    int count_ = 0;
    bool isNextBegun_ = false;
};

class MusicFile : public HttpContent, public Async::Object {
public:
    MusicFile(std::shared_ptr<Studio> studio, int pitch, int bitrate, milliseconds duration)
        : studio_(std::move(studio)),
          pitch_(pitch),
          bitrate_(bitrate),
          size_(duration / milliseconds(24) * FrameSize(bitrate)) {}

    Async::Task<std::optional<qint64>> SizeAsync(std::stop_token) override { co_return size_; }

    Async::Task<QByteArray> ReadAsync(qint64 position, qint64 limit, std::stop_token token) override {
        const QByteArray piece = co_await studio_->MusicAsync(pitch_, bitrate_, token);  // the file repeats this piece
        co_return piece.isEmpty() ? piece : piece.mid(position % piece.size(), limit);
    }

private:
    const std::shared_ptr<Studio> studio_;
    const int pitch_, bitrate_;
    const qint64 size_;
};

}  // namespace

void AddMedia(pugi::xml_node element, Item item, ItemWriter::Detail detail) {
    const auto heights = Text(item, "resolution").split(',');
    const auto kinds = Text(item, "files").split(' ');
    for (int version = 0; version < std::max(kinds.size(), heights.size()); ++version) {
        const Item model = ModelOf(item, kinds.value(version, kinds.last()));
        const Item media = AddVersion(element, model, item, heights.value(version).toInt());
        const int id = item.attribute("ratingKey").as_int() * 10 + version;
        Add(media, {{"id", Number(id)}});
        AddParts(media, model, item, id * 10, detail);
    }
}

MediaPart::MediaPart(const Library& library, const QByteArray& id) : item_(library.Find(Number(id.toInt() / 100))) {
    if (!item_) return;
    AddMedia(document_, item_, ItemWriter::Whole);
    part_ = document_.select_node(("Media/Part[@id='" + id + "']").constData()).node();
}

pugi::xml_node MediaPart::Stream(StreamType type) const {
    pugi::xml_node first;
    for (Item stream : part_.children("Stream")) {
        if (StreamTypeOf(stream) != type) continue;
        if (stream.attribute("selected").as_bool()) return stream;
        if (!first && type != Subtitle) first = stream;
    }
    return first;
}

seconds MediaPart::Duration() const {
    return std::chrono::floor<seconds>(milliseconds(part_.attribute("duration").as_llong()));
}

seconds MediaPart::Begin() const {
    milliseconds begin{};
    for (Item part = part_.previous_sibling("Part"); part; part = part.previous_sibling("Part"))
        begin += milliseconds(part.attribute("duration").as_llong());
    return std::chrono::floor<seconds>(begin);
}

Footage MediaPart::AsFilmed() const {
    const Item media = Media();
    Footage footage{.picture = PictureOf(item_),
                    .size = {media.attribute("width").as_int(), media.attribute("height").as_int()},
                    .bitrate = media.attribute("bitrate").as_int(),
                    .codec = Text(media, "videoCodec")};
    for (Item stream : part_.children("Stream")) {
        const QByteArray codec = Text(stream, "codec"), language = Text(stream, "language");
        switch (StreamTypeOf(stream)) {
            case Audio:
                footage.sounds.push_back(
                    {codec, stream.attribute("channels").as_int(), stream.attribute("index").as_int() * 7});
                break;
            case Subtitle: footage.subtitles.push_back({codec, language}); break;
            default: break;
        }
    }
    return footage;
}

Footage MediaPart::AsConverted() const {
    Footage footage = AsFilmed();
    footage.size = {426, 240};
    footage.codec = "h264";
    footage.isSmall = true;
    footage.bitrate = 60;
    for (const Sound& sound : footage.sounds) footage.bitrate += SoundBitrate(footage, sound) * 11 / 10;
    return footage;
}

qint64 FilmSize(const Footage& footage, seconds duration) {
    const seconds piece = PieceDuration(footage);
    return Matroska::headSize + (duration + piece - seconds(1)) / piece * PieceSize(footage.bitrate, piece);
}

QImage MediaPart::Preview(milliseconds time) const {
    QImage preview(320, 180, QImage::Format_RGB32);
    QPainter painter(&preview);
    QImageReader reader(PictureOf(item_));
    reader.setScaledSize(reader.size().scaled(preview.size(), Qt::KeepAspectRatioByExpanding));
    painter.drawImage(0, 0, reader.read());
    painter.drawImage(ClockPlace(preview.size()), DrawClock(Begin() + time));
    painter.end();
    return preview;
}

void SelectStreams(Library& library, const MediaPart& chosen, const Address& choice) {
    Item item = chosen.Owner();
    for (const auto& [parameter, type] :
         {std::pair("videoStreamID", Video), {"audioStreamID", Audio}, {"subtitleStreamID", Subtitle}}) {
        if (choice.Value(parameter).isEmpty()) continue;
        const int stream = choice.Value(parameter).toInt();
        for (const auto& match : chosen.Media().root().select_nodes("Media/Part")) {
            const int part = match.node().attribute("id").as_int();
            if (match.node() != chosen.Element() && !choice.IsSet("allParts")) continue;
            item.remove_child(item.find_child([&](Item child) {
                return child.attribute("part").as_int() == part && child.attribute("streamType").as_int() == type;
            }));
            Add(item.append_child("Choice"), {{"part", Number(part)},
                                              {"streamType", Number(type)},
                                              {"stream", Number(stream ? part * 10 + stream % 10 : 0)}});
        }
    }
    library.Changed();
}

int PitchOf(Item track) { return track.attribute("ratingKey").as_int() * 5 % 24; }

std::shared_ptr<HttpContent> Music(std::shared_ptr<Studio> studio, int pitch, int bitrate, milliseconds duration) {
    return Async::Make<MusicFile>(std::move(studio), pitch, bitrate, duration);
}

void ServeFiles(HttpServer& server, std::shared_ptr<Library> library, std::shared_ptr<Studio> studio) {
    server.On("GET /library/parts/*/*", [=](const HttpRequest& request) {
        const MediaPart part(*library, request.wildcards[0]);
        if (!part || !part.Element().attribute("exists").as_bool()) return HttpAnswer{.status = 404};
        const QByteArray type = Text(part.Owner(), "type");
        if (type == "photo") return HttpAnswer{.file = PictureOf(part.Owner())};
        if (const auto source = part.Owner().attribute("source"))
            return HttpAnswer{.file = QString::fromUtf8(source.value())};
        if (type == "track")
            return HttpAnswer{
                .headers = {{"Content-Type", "audio/mpeg"}},
                .content = Music(studio, PitchOf(part.Owner()), part.Media().attribute("bitrate").as_int(),
                                 milliseconds(part.Element().attribute("duration").as_llong()))};
        const bool isConverted = Address(request.target).IsSet("converted");
        const Footage footage = isConverted ? part.AsConverted() : part.AsFilmed();
        const qint64 size =
            isConverted ? FilmSize(footage, part.Duration()) : part.Element().attribute("size").as_llong();
        return HttpAnswer{.headers = {{"Content-Type", "video/x-matroska"}},
                          .content = Async::Make<FilmFile>(studio, part, footage, size)};
    });
    server.On("POST /library/parts/*", [=](const HttpRequest& request) {
        const MediaPart part(*library, request.wildcards[0]);
        if (!part) return HttpAnswer{.status = 404};
        SelectStreams(*library, part, Address(request.target));
        return HttpAnswer();
    });
    server.On("/clips/theme.mp3", [=](const HttpRequest&) {
        return HttpAnswer{.headers = {{"Content-Type", "audio/mpeg"}}, .content = Music(studio, 3, 128, seconds(30))};
    });
}

}  // namespace StandIn
