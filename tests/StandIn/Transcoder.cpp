#include "Transcoder.h"

#include "Matroska.h"

#include <Async/Clock.h>

#include <QUrl>

#include <algorithm>

namespace StandIn {

using std::chrono::milliseconds;
using std::chrono::seconds;

/// How a file is converted for a request, and which of its streams are copied unchanged.
struct Conversion {
    Conversion(const Library& library, const Address& address) {
        const auto path = QUrl::fromEncoded(address.Value("path")).path().split('/');  // "/library/metadata/26"
        const int number = address.Value("mediaIndex").toInt() * 10 + address.Value("partIndex").toInt();
        part = std::make_shared<MediaPart>(library, Number(path.last().toInt() * 100 + number));
        if (!*part) return;
        subtitles = part->Stream(Subtitle) ? address.Value("subtitles") : QByteArray();

        footage = part->AsFilmed();
        footage.subtitles.clear();
        const int sound =
            part->Stream(Audio).attribute("index").as_int() - part->Stream(Video).attribute("index").as_int();
        if (!footage.sounds.empty()) footage.sounds = {footage.sounds.at(std::size_t(std::max(sound - 1, 0)))};
        const bool mayCopy = address.IsSet("directStream");
        const auto resolution = address.Value("videoResolution").split('x');
        const int height = resolution.value(1).toInt(), bitrate = address.Value("maxVideoBitrate").toInt();
        // A copied stream would lose the rotation of the picture.
        const bool isTurned = part->Stream(Video).attribute("orientation").as_int() > 1;
        copiesVideo = mayCopy && footage.codec == "h264" && !isTurned && subtitles != "burn" &&
                      (!height || footage.size.height() <= height) && (!bitrate || footage.bitrate <= bitrate);
        copiesAudio = mayCopy;  // every container that we send can hold our audio codecs
        if (!copiesAudio && !footage.sounds.empty()) footage.sounds[0] = {"aac", 2, footage.sounds[0].pitch};
        if (copiesVideo) return;

        if (height && height < footage.size.height())
            footage.size = QSize(footage.size.width() * height / footage.size.height() / 2 * 2, height);
        if (bitrate) footage.bitrate = std::min(footage.bitrate, bitrate);
        footage.codec = "h264";
        if (subtitles == "burn")
            footage.burnedText = Text(part->Stream(Subtitle), "language") + QString(", burned into the picture");
    }

    std::shared_ptr<MediaPart> part;
    Footage footage;
    bool copiesVideo = false, copiesAudio = false;
    QByteArray subtitles;  // "burn", "sidecar", "none"
};

namespace {

QByteArray Decision(bool isCopied) { return isCopied ? "copy" : "transcode"; }

/// Leaves only the selected streams in the media, each with its decision.
void DescribeMedia(pugi::xml_node media, const Conversion& conversion) {
    const Footage& footage = conversion.footage;
    for (Item part : media.children("Part")) {
        Add(part, {{"decision", "transcode"},
                   {"width", Number(footage.size.width())},
                   {"height", Number(footage.size.height())}});
        const auto chosen = [&](StreamType type) { return Text(conversion.part->Stream(type), "index"); };
        for (Item stream = part.child("Stream"); stream;) {
            const Item next = stream.next_sibling("Stream");
            const auto type = StreamType(stream.attribute("streamType").as_int());
            if (Text(stream, "index") != chosen(type) || (type == Subtitle && conversion.subtitles == "none"))
                part.remove_child(stream);
            else if (type == Subtitle && conversion.subtitles == "burn") Add(stream, {{"decision", "burn"}});
            else if (type == Subtitle) Add(stream, {{"decision", "transcode"}, {"location", "sidecar"}});
            else Add(stream, {{"decision", Decision(type == Video ? conversion.copiesVideo : conversion.copiesAudio)}});
            stream = next;
        }
    }
}

/// The next lower bitrate that mp3 allows, in kbit/s.
int MusicBitrate(int wanted) {
    constexpr int known[] = {32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320};
    return *std::prev(std::ranges::upper_bound(known, std::max(wanted ? wanted : 192, known[0])));
}

QByteArray CueTime(milliseconds time) {
    const auto count = time.count();
    return QStringLiteral("%1:%2:%3.%4")
        .arg(count / 3'600'000, 2, 10, QChar('0'))
        .arg(count / 60'000 % 60, 2, 10, QChar('0'))
        .arg(count / 1000 % 60, 2, 10, QChar('0'))
        .arg(count % 1000, 3, 10, QChar('0'))
        .toLatin1();
}

/// Subtitles that arrive gradually: five minutes of them at once, and five more each second.
class GrowingSubtitles : public HttpContent, public Async::Object {
public:
    GrowingSubtitles(QByteArray language, seconds next, seconds end, seconds shift, seconds shown)
        : language_(std::move(language)), next_(next), until_(end), shift_(shift), shown_(shown) {}

    Async::Task<std::optional<qint64>> SizeAsync(std::stop_token) override { co_return {}; }

    Async::Task<QByteArray> ReadAsync(qint64 position, qint64 limit, std::stop_token token) override {
        if (position == text_.size() && next_ < until_) {
            if (text_.isEmpty()) text_ = "WEBVTT\n\n";
            else co_await Async::Clock::Current().DelayAsync(seconds(1), token);
            for (const seconds until = std::min(next_ + std::chrono::minutes(5), until_); next_ < until;
                 next_ += Studio::pieceDuration)
                text_ += CueTime(next_ + seconds(1) - shift_) + " --> " + CueTime(next_ + seconds(6) - shift_) + '\n' +
                         SubtitleText(language_, shown_ + next_ + seconds(1)).toUtf8() + "\n\n";
        }
        co_return text_.mid(position, limit);
    }

private:
    const QByteArray language_;
    seconds next_;
    const seconds until_, shift_, shown_;
    QByteArray text_;
};

}  // namespace

struct Transcoder::Session {
    QByteArray id, client;
    Address request;
    Conversion conversion;
    milliseconds lastAsked = Async::Clock::Current().Uptime();
    bool isOver = false;

    QByteArray ItemKey() const { return Text(conversion.part->Element(), "id").chopped(2); }
    /// HLS offers the whole film in pieces; other streams begin where they are told to.
    bool IsWhole() const { return request.path.endsWith(".m3u8"); }
    QByteArray Format() const {
        const bool isMatroska = request.Value("X-Tavu-Client-Profile-Extra").contains("container=mkv");
        return isMatroska && !IsWhole() ? "matroska" : "mpegts";
    }
    seconds Offset() const { return seconds(qint64(request.Value("offset").toDouble())); }
};

/// The converted film from `next` to `end`, both in the time of the stream, which begins at `begin` of the film.
class Transcoder::Converted : public HttpContent, public Async::Object {
public:
    Converted(std::shared_ptr<Transcoder> transcoder, std::shared_ptr<Session> session, seconds begin, seconds next,
              seconds end)
        : transcoder_(std::move(transcoder)), session_(std::move(session)), begin_(begin), next_(next), until_(end) {}

    Async::Task<std::optional<qint64>> SizeAsync(std::stop_token token) override {
        if (!session_->IsWhole()) co_return {};
        co_await MakeNextAsync(token);  // the request is for this one piece
        co_return bytes_.size();
    }

    Async::Task<QByteArray> ReadAsync(qint64 position, qint64 limit, std::stop_token token) override {
        if (position == bytesBegin_ + bytes_.size()) co_await MakeNextAsync(token);
        co_return bytes_.mid(position - bytesBegin_, limit);
    }

private:
    Async::Task<> MakeNextAsync(std::stop_token token) {
        bytesBegin_ += bytes_.size();
        bytes_.clear();
        if (next_ >= until_ || session_->isOver) co_return;
        const seconds length = std::min(Studio::pieceDuration, until_ - next_);
        const QByteArray format = session_->Format();
        const QByteArray piece = co_await transcoder_->studio_->FilmAsync(session_->conversion.footage, begin_ + next_,
                                                                          next_, length, format, token);
        if (const double speed = transcoder_->Speed(); speed > 0)
            co_await Async::Clock::Current().DelayAsync(milliseconds(qint64(double(length.count()) * 1000 / speed)),
                                                        token);
        session_->lastAsked = Async::Clock::Current().Uptime();
        bytes_ = format == "matroska" ? Matroska::Streamed(piece, bytesBegin_ == 0) : piece;
        next_ += length;
    }

    const std::shared_ptr<Transcoder> transcoder_;
    const std::shared_ptr<Session> session_;
    const seconds begin_;
    seconds next_;
    const seconds until_;
    QByteArray bytes_;
    qint64 bytesBegin_ = 0;
};

/// A converted song. It has no length, since the server sends it while converting it.
class Transcoder::ConvertedMusic : public HttpContent, public Async::Object {
public:
    ConvertedMusic(std::shared_ptr<Transcoder> transcoder, std::shared_ptr<Session> session)
        : transcoder_(std::move(transcoder)), session_(std::move(session)) {
        const MediaPart& track = *session_->conversion.part;
        const milliseconds duration(track.Element().attribute("duration").as_llong());
        music_ = Music(transcoder_->studio_, PitchOf(track.Owner()), bitrate_,
                       std::max(duration - session_->Offset(), milliseconds()));
    }

    Async::Task<std::optional<qint64>> SizeAsync(std::stop_token) override { co_return std::nullopt; }

    Async::Task<QByteArray> ReadAsync(qint64 position, qint64 limit, std::stop_token token) override {
        const qint64 size = *co_await music_->SizeAsync(token) - position;
        if (size <= 0 || session_->isOver) co_return QByteArray();
        const double speed = transcoder_->Speed();
        const qint64 bytesPerSecond = bitrate_ * 1000 / 8;
        if (speed > 0) co_await Async::Clock::Current().DelayAsync(milliseconds(qint64(1000 / speed)), token);
        session_->lastAsked = Async::Clock::Current().Uptime();
        co_return co_await music_->ReadAsync(position, std::min({limit, size, speed > 0 ? bytesPerSecond : size}),
                                             token);
    }

private:
    const std::shared_ptr<Transcoder> transcoder_;
    const std::shared_ptr<Session> session_;
    const int bitrate_ = MusicBitrate(session_->request.Value("musicBitrate").toInt());
    std::shared_ptr<HttpContent> music_;
};

double Transcoder::Speed() { return instructions_->Take("transcoder").Value("speed").toDouble(); }

std::shared_ptr<Transcoder::Session> Transcoder::Find(const QByteArray& id) {
    const auto found = sessions_.find(id);
    if (found == sessions_.end() || found->second->isOver) return nullptr;
    Session& session = *found->second;
    const int patience = instructions_->Take("transcoder").Value("patience").toInt();
    const auto now = Async::Clock::Current().Uptime();
    session.isOver = now - std::exchange(session.lastAsked, now) > seconds(patience ? patience : 180);
    return session.isOver ? nullptr : found->second;
}

std::shared_ptr<Transcoder::Session> Transcoder::Begin(const HttpRequest& request) {
    const Address address(request.target);
    const Conversion conversion(*library_, address);
    if (!*conversion.part) return nullptr;
    const QByteArray client = address.Value("X-Tavu-Client-Identifier"), id = address.Value("session");
    std::erase_if(sessions_, [](const auto& session) { return session.second->isOver; });
    return sessions_[id] = std::make_shared<Session>(id, client, address, conversion);
}

static HttpAnswer Decide(const Conversion& conversion, bool isDirect, const Address& instruction) {
    if (!*conversion.part) return {.status = 404};
    pugi::xml_document document;
    Item root = AppendContainer(document);
    if (isDirect) {
        Add(root, {{"generalDecisionCode", "1000"},
                   {"generalDecisionText", "Direct play OK."},
                   {"directPlayDecisionCode", "1000"},
                   {"directPlayDecisionText", "Direct play OK."}});
    } else {
        const char* text = "Direct play not available; Conversion OK.";
        Add(root, {{"generalDecisionCode", "1001"},
                   {"generalDecisionText", text},
                   {"directPlayDecisionCode", "3000"},
                   {"directPlayDecisionText", "App cannot direct play this item."},
                   {"transcodeDecisionCode", "1001"},
                   {"transcodeDecisionText", text}});
    }
    for (const auto& [name, value] : instruction.query) {
        if (name == "times" || name == "about" || name == "media") continue;
        root.remove_attribute(name.constData());
        Add(root, {{name.constData(), value}});
    }
    const QByteArray media = instruction.Value("media"), mediaId = Text(conversion.part->Media(), "id");
    if (media == "none" || root.attribute("generalDecisionCode").as_int() >= 2000) return Answer(document);

    Item item = ItemWriter(Address({}), ItemWriter::Whole).Write(root, conversion.part->Owner());
    while (Item other = item.find_child(
               [&](Item child) { return QByteArray(child.name()) == "Media" && Text(child, "id") != mediaId; }))
        item.remove_child(other);
    const Item decided = item.child("Media");
    if (media == "other") decided.attribute("id").set_value(mediaId.toInt() + 1);
    if (isDirect)
        for (Item part : decided.children("Part")) Add(part, {{"decision", "directplay"}});
    else DescribeMedia(decided, conversion);
    return Answer(document);
}

HttpAnswer Transcoder::Stream(const HttpRequest& request) {
    const auto session = Begin(request);
    if (!session) return {.status = 404};
    const MediaPart& part = *session->conversion.part;
    const Footage& footage = session->conversion.footage;
    if (session->IsWhole())
        return {.headers = {{"Content-Type", "application/vnd.apple.mpegurl"}},
                .body = "#EXTM3U\n#EXT-X-STREAM-INF:PROGRAM-ID=1,BANDWIDTH=" + Number(footage.bitrate * 1000) +
                        ",RESOLUTION=" + Number(footage.size.width()) + 'x' + Number(footage.size.height()) +
                        "\nsession/" + session->id + "/base/index.m3u8\n"};
    return {.headers = {{"Content-Type", "video/" + session->Format()}},
            .content = Async::Make<Converted>(shared_from_this(), session, part.Begin() + session->Offset(), seconds(),
                                              part.Duration() - session->Offset())};
}

/// The HLS playlist with all pieces of the film, which are made when they are requested.
static HttpAnswer AnswerPieces(seconds duration) {
    QByteArray list = "#EXTM3U\n#EXT-X-VERSION:3\n#EXT-X-PLAYLIST-TYPE:VOD\n#EXT-X-TARGETDURATION:8\n";
    int number = 0;
    for (seconds begin{}; begin < duration; begin += Studio::pieceDuration)
        list += "#EXTINF:" + Number(std::min(Studio::pieceDuration, duration - begin).count()) + ",\n" +
                Number(number++) + ".ts\n";
    return {.headers = {{"Content-Type", "application/vnd.apple.mpegurl"}}, .body = list + "#EXT-X-ENDLIST\n"};
}

/// Appends the present state of a session.
void Transcoder::Describe(pugi::xml_node root, const Session& session) {
    const Conversion& conversion = session.conversion;
    const Footage& footage = conversion.footage;
    const double speed = Speed();
    Add(root.append_child("TranscodeSession"),
        {{"key", session.id},
         {"throttled", "0"},
         {"complete", "0"},
         {"speed", QByteArray::number(speed > 0 ? speed : 8.0, 'f', 1)},
         {"duration", Text(conversion.part->Element(), "duration")},
         {"context", "streaming"},
         {"videoDecision", Decision(conversion.copiesVideo)},
         {"audioDecision", Decision(conversion.copiesAudio)},
         {"subtitleDecision", conversion.subtitles == "burn" ? "burn" : ""},
         {"protocol", session.IsWhole() ? "hls" : "http"},
         {"container", session.Format() == "matroska" ? "mkv" : session.Format()},
         {"videoCodec", footage.codec},
         {"audioCodec", footage.sounds[0].codec},
         {"audioChannels", Number(footage.sounds[0].channels)},
         {"width", Number(footage.size.width())},
         {"height", Number(footage.size.height())}});
}

HttpAnswer Transcoder::AnswerTimeline(const HttpRequest& request) {
    const Address timeline(request.target), instruction = instructions_->Take("timeline");
    std::shared_ptr<Session> session;
    for (const auto& [id, candidate] : sessions_)
        if (candidate->request.path.startsWith("/video") && candidate->ItemKey() == timeline.Value("ratingKey") &&
            candidate->client == request.Header("X-Tavu-Client-Identifier"))
            session = candidate;

    if (!instruction.Value("generalDecisionCode").isEmpty()) {
        const Address plan("?path=/library/metadata/" + timeline.Value("ratingKey"));
        return Decide(session ? session->conversion : Conversion(*library_, plan), false, instruction);
    }
    pugi::xml_document document;
    const Item root = AppendContainer(document);
    for (const auto& [name, value] : instruction.query)
        if (name != "times") Add(root, {{name.constData(), value}});
    if (session && !Find(session->id)) {
        Add(root, {{"terminationCode", "2004"}, {"terminationText", "Session does not exist or has timed out."}});
        sessions_.erase(session->id);
    } else if (session) {
        Describe(root, *session);
    }
    return session || !instruction.query.empty() ? Answer(document) : HttpAnswer();
}

/// Subtitles, whose times are those of the stream that they belong to.
HttpAnswer Transcoder::AnswerSubtitles(const Address& address, const Conversion& conversion, seconds shift) {
    const MediaPart& part = *conversion.part;
    const auto first =
        seconds(qint64(address.Value("offset").toDouble())) / Studio::pieceDuration * Studio::pieceDuration;
    const Item stream = part.Stream(Subtitle);
    if (!stream) return {.status = 404};
    return {.headers = {{"Content-Type", "text/vtt"}},
            .content =
                Async::Make<GrowingSubtitles>(Text(stream, "language"), first, part.Duration(), shift, part.Begin())};
}

void Transcoder::Serve(HttpServer& server) {
    const auto self = shared_from_this();
    server.On("/*/:/transcode/universal/decision", [self](const HttpRequest& request) {
        const Address address(request.target);
        const Conversion conversion(*self->library_, address);
        const QByteArray media = Text(conversion.part->Media(), "id");
        return Decide(conversion, address.IsSet("directPlay"), self->instructions_->Take("decision", media));
    });
    for (const char* kind : {"", ".m3u8"})
        server.On(QString("/video/:/transcode/universal/start") + kind,
                  [self](const HttpRequest& request) { return self->Stream(request); });
    server.On("/music/:/transcode/universal/start", [self](const HttpRequest& request) {
        const auto session = self->Begin(request);
        if (!session) return HttpAnswer{.status = 404};
        return HttpAnswer{.headers = {{"Content-Type", "audio/mpeg"}},
                          .content = Async::Make<ConvertedMusic>(self, session)};
    });

    server.On("/video/:/transcode/universal/session/*/base/*", [self](const HttpRequest& request) {
        const auto session = self->Find(request.wildcards[0]);
        if (!session) return HttpAnswer{.status = 404};
        if (request.wildcards[1] == "index.m3u8") return AnswerPieces(session->conversion.part->Duration());
        const MediaPart& part = *session->conversion.part;
        const seconds begin = request.wildcards[1].split('.').first().toInt() * Studio::pieceDuration;
        return HttpAnswer{.headers = {{"Content-Type", "video/" + session->Format()}},
                          .content = Async::Make<Converted>(self, session, part.Begin(), begin,
                                                            std::min(begin + Studio::pieceDuration, part.Duration()))};
    });
    server.On("/transcode/sessions/*", [self](const HttpRequest& request) {
        const auto session = self->Find(request.wildcards[0]);
        if (!session) return HttpAnswer{.status = 404};
        pugi::xml_document document;
        self->Describe(AppendContainer(document, {{"size", "1"}}), *session);
        return Answer(document);
    });

    server.On("/*/:/transcode/universal/ping", [self](const HttpRequest& request) {
        return HttpAnswer{.status = self->Find(Address(request.target).Value("session")) ? 200 : 404};
    });
    server.On("/*/:/transcode/universal/stop", [self](const HttpRequest& request) {
        const auto session = self->Find(Address(request.target).Value("session"));
        if (!session) return HttpAnswer{.status = 404};
        session->isOver = true;  // ends answers that are still being sent, too
        self->sessions_.erase(session->id);
        return HttpAnswer();
    });

    server.On("/subtitles/:/transcode/universal/start", [self](const HttpRequest& request) {
        const auto session = self->Begin(request);
        if (!session) return HttpAnswer{.status = 404};
        return self->AnswerSubtitles(session->request, session->conversion, {});
    });
    server.On("/video/:/transcode/universal/subtitles", [self](const HttpRequest& request) {
        const Address address(request.target);
        const auto session = self->Find(address.Value("session"));
        if (!session) return HttpAnswer{.status = 404};
        return self->AnswerSubtitles(address, session->conversion, session->IsWhole() ? seconds() : session->Offset());
    });
}

}  // namespace StandIn
