#include "MpvVideoPlayer.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Http/Proxies.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QFile>

#include <algorithm>
#include <map>

namespace Tavu {

using namespace std::chrono_literals;

namespace {

constexpr TavuNet::Log mpvLog{"MpvVideoPlayer"};
constexpr auto positionInterval = 250ms;
constexpr auto longestQuietSeek = 1s;
constexpr auto shortestGap = 2s;
/// A film from a server needs the whole line from when less than `scarceAdvance` is loaded ahead, until
/// `ampleAdvance` is.
constexpr auto scarceAdvance = 15s, ampleAdvance = 30s;
/// A decoder outputs nothing before each of its threads has a picture to decode: with eight threads, a film starts 0.1
/// s later. Four are fast enough for this many pixels.
constexpr int quickThreads = 4, quickPixels = 1920 * 1088;

const Platform::Mpv::Options videoOptions{
    {"vo", "libmpv"},
    {"video-timing-offset", "0"},  // or drawing the window would wait for the next picture of the film
    {"sid", "no"},
    {"sub-demuxer", "lavf"},  // other demuxers would follow a playlist that pretends to be subtitles
};

constexpr char interlacedProperty[] = "video-frame-info/interlaced";
constexpr char subtitleFormatProperty[] = "current-tracks/sub/codec";

/// Subtitles that libmpv draws into the picture, because they are pictures or have places and colours. All others are
/// only text, which the page shows like that of a server.
bool IsDrawn(const QByteArray& codec) {
    constexpr const char* formats[] = {"ass",          "ssa",  "hdmv_pgs_subtitle", "dvd_subtitle",
                                       "dvb_subtitle", "xsub", "dvb_teletext",      "arib_caption"};
    return std::ranges::any_of(formats, [&](const char* format) { return codec == format; });
}

/// The filter that turns pictures by this many degrees; empty when they are upright.
QByteArray ToFilter(int rotation) {
    switch (rotation) {
        case 90: return "lavfi=[transpose=clock]";
        case 180: return "lavfi=[hflip,vflip]";
        case 270: return "lavfi=[transpose=cclock]";
        default: return {};
    }
}

}  // namespace

std::shared_ptr<MpvVideoPlayer> MpvVideoPlayer::Make(Platform::Mpv::Options options) {
    auto player = Async::Make<MpvVideoPlayer>();
    options.insert(options.begin(), videoOptions.begin(), videoOptions.end());
    TavuNet::LogExceptionIfFaulted(player->StartAsync(std::move(options)));
    return player;
}

Async::Task<> MpvVideoPlayer::StartAsync(Platform::Mpv::Options options) {
    const std::stop_token token = Token();
    try {
        mpv_ = co_await Platform::Mpv::StartAsync(std::move(options));
    } catch (const std::exception& failure) {
        startFailure_ = QString::fromUtf8(failure.what());
    }
    Async::ThrowIfCanceled(token);
    if (!mpv_) {
        mpvLog.Error("No videos: {0}", startFailure_);
        if (phase_ == Phase::Opening) Fail({.detail = startFailure_});
        co_return;
    }
    connect(mpv_.get(), &Platform::Mpv::eventReceived, this, &MpvVideoPlayer::OnEvent);
    connect(mpv_.get(), &Platform::Mpv::eventsDelivered, this, &MpvVideoPlayer::OnEventsDelivered);
    mpv_->AddHook("on_preloaded");
    for (const char* property :
         {"time-pos", "duration", "seekable", "paused-for-cache", "cache-buffering-state", "demuxer-cache-duration",
          "demuxer-cache-idle", "aid", subtitleFormatProperty, "sub-text"})
        mpv_->Observe(property);
    SetVolume(volume_);
    SetMuted(isMuted_);
    SetZoomed(isZoomed_);
    SetCoveredPart(coveredPart_);
    if (const auto* preferences = Preferences::Current())
        preferences->SubtitleSize.Follow(this, [this, preferences] {
            mpv_->Set("sub-scale", QByteArray::number(preferences->SubtitleSize().value_or(100) / 100.0));
        });
    emit pictureWanted();
    if (phase_ == Phase::Opening) Load();
}

void MpvVideoPlayer::Open(Source source) {
    AbandonFile();
    // A closed player has failed. Then the same film is opened again, and has the same gaps.
    if (phase_ != Phase::Closed) gapEnds_.clear();
    file_ = {.source = std::move(source)};
    file_.position = file_.reportedPosition = file_.seekTarget = file_.source.startPosition;
    isPaused_ = true;
    SetPhase(Phase::Opening);
    if (mpv_) Load();
    else if (!startFailure_.isEmpty()) Fail({.detail = startFailure_});
}

void MpvVideoPlayer::Load() {
    mpv_->SetPaused(isPaused_);
    Platform::Mpv::Options options{{"aid", "auto"}, {"deinterlace", "no"}};
    // libmpv would seek to the beginning as to any other position, and the server would convert the first segment
    // twice.
    if (file_.source.startPosition > 0ms)
        options.emplace_back("start", Platform::Mpv::ToSeconds(file_.source.startPosition));
    file_.loading = mpv_->Load(file_.source.address, TavuNet::RouteTo(file_.source.address), std::move(options));
}

void MpvVideoPlayer::Stop() {
    if (phase_ == Phase::Closed || phase_ == Phase::Stopped) return;
    AbandonFile();
    if (mpv_) mpv_->Command({"stop"});
    SetPhase(Phase::Stopped);
}

void MpvVideoPlayer::AbandonFile() {
    statusRequest_.End();
    EndSeek(false);
    file_.isCurrent = false;
    file_.hasPicture.reset();
    file_.end.reset();
    file_.entry = 0;
    if (file_.hook) mpv_->Continue(*std::exchange(file_.hook, {}));
    emit subtitleTextChanged({});
}

Async::Task<bool> MpvVideoPlayer::SeekAsync(std::chrono::milliseconds position) {
    const bool isLong = seek_ && seek_->isLong;  // after a slow seek, the next one counts as buffering at once
    EndSeek(false);
    const Async::Completion<bool> end;
    if (phase_ == Phase::Opening || phase_ == Phase::Playing) {
        seek_ = {.isLong = isLong, .end = end};
        file_.position = file_.seekTarget = position;
        file_.bytesPlayed = 0;  // nothing was read from the new position yet
        if (phase_ == Phase::Playing) BeginSeek();
    } else {
        end.Set(false);
    }
    return end.Awaited();
}

void MpvVideoPlayer::BeginSeek() {
    seek_->command = mpv_->Command({"seek", Platform::Mpv::ToSeconds(file_.position), "absolute+exact"});
    TavuNet::LogExceptionIfFaulted(WaitForSeekAsync(slowSeek_.Begin()));
}

void MpvVideoPlayer::EndSeek(bool hasArrived) {
    slowSeek_.End();
    if (const auto seek = std::exchange(seek_, {})) seek->end.Set(hasArrived);
}

void MpvVideoPlayer::OnSeekOver(bool hasArrived) {
    const PlayerState before = State();
    EndSeek(hasArrived);
    if (State() != before) emit stateChanged();
}

/// A seek that takes longer counts as buffering, because the user still sees the old picture.
Async::Task<> MpvVideoPlayer::WaitForSeekAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(longestQuietSeek, token);
    seek_->isLong = true;
    file_.bufferingProgress = 0;
    emit stateChanged();
    emit bufferingProgressChanged();
}

PlayerState MpvVideoPlayer::State() const {
    switch (phase_) {
        case Phase::Closed: return PlayerState::Closed;
        case Phase::Opening: return PlayerState::Opening;
        case Phase::Stopped: return PlayerState::Stopped;
        case Phase::Playing: break;
    }
    if (isPaused_) return PlayerState::Paused;
    return file_.isBuffering || (seek_ && seek_->isLong) ? PlayerState::Buffering : PlayerState::Playing;
}

void MpvVideoPlayer::SetPhase(Phase phase) {
    const Phase before = std::exchange(phase_, phase);
    ShareLine();
    if (phase != before) emit stateChanged();
}

/// On a slow line, the sync would keep a film from starting, and make it stall. A paused film leaves the line to the
/// sync: it may stay paused for hours.
void MpvVideoPlayer::ShareLine() {
    const bool isShort = file_.isLoading && file_.loadedAhead < (transferPause_ ? ampleAdvance : scarceAdvance);
    const bool isNeeded = phase_ == Phase::Opening || (phase_ == Phase::Playing && !isPaused_ && isShort);
    if (!isNeeded || file_.source.address.isLocalFile()) transferPause_.reset();
    else if (!transferPause_) transferPause_.emplace();
}

void MpvVideoPlayer::SetPaused(bool isPaused) {
    if (std::exchange(isPaused_, isPaused) == isPaused) return;
    if (mpv_) mpv_->SetPaused(isPaused);
    ShareLine();
    if (phase_ == Phase::Playing) emit stateChanged();
}

void MpvVideoPlayer::SetVolume(double volume) {
    if (mpv_) mpv_->Set("volume", QByteArray::number(volume * 100));
    if (std::exchange(volume_, volume) != volume) emit volumeChanged();
}

void MpvVideoPlayer::SetMuted(bool isMuted) {
    if (mpv_) mpv_->Set("mute", isMuted ? "yes" : "no");
    if (std::exchange(isMuted_, isMuted) != isMuted) emit mutedChanged();
}

void MpvVideoPlayer::SetZoomed(bool isZoomed) {
    isZoomed_ = isZoomed;
    if (mpv_) mpv_->Set("panscan", isZoomed ? "1" : "0");
}

void MpvVideoPlayer::SetCoveredPart(double part) {
    coveredPart_ = part;
    if (mpv_) mpv_->Set("sub-pos", QByteArray::number(int(100 * (1 - part))));  // refuses fractions
}

void MpvVideoPlayer::SelectAudioTrack(int index) {
    const auto track = size_t(index) < file_.audioTracks.size() ? file_.audioTracks[size_t(index)] : std::nullopt;
    if (track) mpv_->Set("aid", QByteArray::number(*track));
}

void MpvVideoPlayer::SelectSubtitles(std::optional<int> streamIndex) {
    const auto track = streamIndex ? file_.subtitles.find(*streamIndex) : file_.subtitles.end();
    if (!mpv_) return;
    mpv_->Set("sub-visibility", "no");  // until their format is known
    mpv_->Set("sid", track == file_.subtitles.end() ? "no" : QByteArray::number(track->second));
    mpv_->Ask(subtitleFormatProperty);
}

void MpvVideoPlayer::ShowSubtitles(const QString& file) {
    if (mpv_) mpv_->Command({"sub-add", QFile::encodeName(file), "cached"});
}

void MpvVideoPlayer::OnPictureReady(Decoder decoder) {
    mpv_->Set("hwdec", decoder == Decoder::GraphicsCard ? "auto-safe" : "no");
    decoder_ = decoder;
    ContinueWhenReady();
}

void MpvVideoPlayer::OnEvent(const mpv_event& event) {
    switch (event.event_id) {
        case MPV_EVENT_COMMAND_REPLY: return OnCommandReply(event);
        case MPV_EVENT_START_FILE:
            file_.isCurrent = static_cast<mpv_event_start_file*>(event.data)->playlist_entry_id == file_.entry;
            return;
        case MPV_EVENT_HOOK: return OnHook(static_cast<mpv_event_hook*>(event.data)->id);
        default: break;
    }
    if (!file_.isCurrent) return;
    switch (event.event_id) {
        case MPV_EVENT_END_FILE: file_.end = *static_cast<mpv_event_end_file*>(event.data); return;
        case MPV_EVENT_FILE_LOADED: emit opened(); return;
        case MPV_EVENT_PLAYBACK_RESTART: return OnRestart();
        case MPV_EVENT_GET_PROPERTY_REPLY:
            return OnAnswer(static_cast<mpv_event_property*>(event.data)->name, Platform::Mpv::Value(event));
        case MPV_EVENT_PROPERTY_CHANGE:
            return OnChange(static_cast<mpv_event_property*>(event.data)->name, Platform::Mpv::Value(event));
        case MPV_EVENT_LOG_MESSAGE: {
            const auto& message = *static_cast<mpv_event_log_message*>(event.data);
            return OnLog(message.prefix, message.text);
        }
        default: return;
    }
}

void MpvVideoPlayer::OnCommandReply(const mpv_event& event) {
    if (event.reply_userdata == file_.loading)
        file_.entry = Platform::Mpv::Value(event).toMap().value("playlist_entry_id").toLongLong();
    if (!seek_ || event.reply_userdata != seek_->command) return;
    if (event.error < 0) OnSeekOver(false);
    else seek_->isAccepted = true;
}

/// The file is open, and libmpv waits before it creates the decoders.
void MpvVideoPlayer::OnHook(quint64 hook) {
    if (!file_.isCurrent) return mpv_->Continue(hook);
    file_.hook = hook;
    mpv_->Ask("track-list");
}

/// Answers to the requests of this player, in their order.
void MpvVideoPlayer::OnAnswer(const QByteArray& property, const QVariant& value) {
    OnChange(property, value);
    if (property == "track-list") OnTracks(value.toList());
    // When the first segments are missing, libmpv counts from the first one that it gets, so all positions would be
    // wrong.
    if (property == "demuxer-start-time" && IsGap({}, Platform::Mpv::ToTime(value)) &&
        !IsKnownGap(Platform::Mpv::ToTime(value)))
        return Fail({PlayerError::Cause::ConnectionLost});
    if (property == "vo-configured") file_.hasPicture = value.toBool();
    // Television recordings need this. For all other films it would only double the work.
    if (property == interlacedProperty && value.toBool() && !std::exchange(file_.isInterlaced, true))
        mpv_->Set("deinterlace", "yes");
    if (property == "duration") {
        file_.isKnown = true;
        ContinueWhenReady();
    }
}

void MpvVideoPlayer::OnTracks(const QVariantList& tracks) {
    std::map<int, int> numbers;  // libmpv's ids of the audio tracks, by stream index
    for (const QVariant& track : tracks) {
        const QVariantMap facts = track.toMap();
        if (facts["type"] == "video") file_.isSoundOnly = false;
        if (facts["type"] == "video" && !facts["albumart"].toBool()) {
            file_.rotation = facts["demux-rotation"].toInt();
            const bool isQuick = facts["demux-w"].toLongLong() * facts["demux-h"].toLongLong() <= quickPixels;
            mpv_->Set("vd-lavc-threads", QByteArray::number(isQuick ? quickThreads : 0));
        }
        if (facts["type"] == "audio") numbers[facts["ff-index"].toInt()] = facts["id"].toInt();
        if (facts["type"] == "sub") file_.subtitles[facts["ff-index"].toInt()] = facts["id"].toInt();
    }
    for (const AudioTrack& track : file_.source.audioTracks) {
        const auto number = track.streamIndex ? numbers.find(*track.streamIndex) : numbers.end();
        file_.audioTracks.push_back(number == numbers.end() ? std::nullopt : std::optional(number->second));
    }
    SelectAudioTrack(file_.source.audioTrack);
    SelectSubtitles(file_.source.subtitles);
    mpv_->Ask("demuxer-start-time");
    mpv_->Ask("seekable");
    mpv_->Ask("file-size");
    mpv_->Ask("duration");
}

/// `codec` is empty when the subtitles were switched off.
void MpvVideoPlayer::OnSubtitleFormat(const QByteArray& codec) {
    file_.areSubtitlesDrawn = IsDrawn(codec);
    mpv_->Set("sub-visibility", file_.areSubtitlesDrawn ? "yes" : "no");
    // The text may have arrived before. When the subtitles are switched off soon after that, libmpv does not report
    // that the text is gone: it compares only with its own last report.
    mpv_->Ask("sub-text");
}

void MpvVideoPlayer::ContinueWhenReady() {
    if (!file_.hook || !file_.isKnown || !decoder_) return;
    if (decoder_ == Decoder::Processor) {
        // libmpv's software renderer would crash with a film that has to be turned, such as one from a phone held
        // upright. So a filter turns it.
        mpv_->Set("video-rotate", "no");
        QByteArrayList filters{ToFilter(file_.rotation), Platform::Mpv::FilterForProcessor()};
        filters.removeAll({});
        mpv_->Set("vf", filters.join(','));
    }
    mpv_->Continue(*std::exchange(file_.hook, {}));
}

void MpvVideoPlayer::OnChange(const QByteArray& property, const QVariant& value) {
    if (property == "sub-text") emit subtitleTextChanged(file_.areSubtitlesDrawn ? QString() : value.toString());
    if (property == subtitleFormatProperty) OnSubtitleFormat(value.toByteArray());
    if (!value.isValid()) return;  // no property has a value once the file is closed
    if (property == "time-pos") {
        OnPosition(Platform::Mpv::ToTime(value));
    } else if (property == "duration") {
        file_.duration = Platform::Mpv::ToTime(value);
    } else if (property == "file-size") {
        file_.size = value.toLongLong();
    } else if (property == "stream-pos") {
        if (!seek_) file_.bytesPlayed = value.toLongLong();  // during a seek it is still the old one
    } else if (property == "seekable") {
        file_.canSeek = value.toBool();
    } else if (property == "paused-for-cache") {
        const PlayerState before = State();
        file_.isBuffering = value.toBool();
        if (State() != before) emit stateChanged();
    } else if (property == "cache-buffering-state") {
        file_.bufferingProgress = value.toDouble() / 100;
        if (file_.isBuffering) emit bufferingProgressChanged();
    } else if (property == "demuxer-cache-duration") {
        file_.loadedAhead = Platform::Mpv::ToTime(value);
        ShareLine();
    } else if (property == "demuxer-cache-idle") {
        file_.isLoading = !value.toBool();
        ShareLine();
    } else if (property == "aid") {
        const auto track = std::ranges::find(file_.audioTracks, std::optional(value.toInt()));
        file_.audioTrack = track == file_.audioTracks.end() ? -1 : int(track - file_.audioTracks.begin());
    }
}

void MpvVideoPlayer::OnPosition(std::chrono::milliseconds position) {
    if (phase_ != Phase::Playing || seek_) return;  // during a seek it may still be the old position
    if (position == file_.seekTarget) return;       // libmpv also reports this position while it skips a gap
    if (IsGap(file_.position, position) && !IsKnownGap(position)) return Fail({PlayerError::Cause::ConnectionLost});
    file_.position = position;
    if (std::chrono::abs(position - file_.reportedPosition) < positionInterval) return;
    file_.reportedPosition = position;
    if (file_.size) mpv_->Ask("stream-pos");
    if (!file_.isInterlaced) mpv_->Ask(interlacedProperty);  // advertisements may come first, which often are not
    emit positionChanged();
}

/// libmpv skips the segments of a playlist that it cannot load, and does not report that: the position jumps.
bool MpvVideoPlayer::IsGap(std::chrono::milliseconds begin, std::chrono::milliseconds end) const {
    // The position also jumps when this thread was busy while the film went on.
    const auto silence = phase_ == Phase::Opening ? 0ms : Async::Clock::Current().Uptime() - lastEventAt_;
    return std::chrono::abs(end - begin) > shortestGap + silence && Platform::Mpv::IsList(file_.source.address);
}

/// When the position jumps to the same place again after the film was reopened, the server does not have what comes
/// before.
bool MpvVideoPlayer::IsKnownGap(std::chrono::milliseconds end) {
    if (std::ranges::any_of(gapEnds_, [=](auto known) { return std::chrono::abs(known - end) < shortestGap; }))
        return true;
    gapEnds_.push_back(end);
    return false;
}

/// After a gap the audio continues at once, but the picture only with the second key frame. The user must not see that
/// picture before the film is reopened at the gap. After a known gap the film seeks to the first key frame, which comes
/// a moment after the audio.
void MpvVideoPlayer::OnAudioJump(std::chrono::milliseconds end) {
    if (seek_ || !IsGap(file_.position, end)) return;
    if (IsKnownGap(end)) TavuNet::LogExceptionIfFaulted(SeekAsync(end + 100ms));
    else Fail({PlayerError::Cause::ConnectionLost});
}

/// Playback starts, or continues after a seek.
void MpvVideoPlayer::OnRestart() {
    if (phase_ == Phase::Opening) {
        mpv_->Ask(interlacedProperty);
        mpv_->Ask("vo-configured");
    } else if (seek_ && seek_->isAccepted) {
        OnSeekOver(true);
        file_.reportedPosition = file_.position;
        emit positionChanged();
        emit seekCompleted();
    }
}

void MpvVideoPlayer::OnEventsDelivered() {
    lastEventAt_ = Async::Clock::Current().Uptime();
    if (const auto hasPicture = std::exchange(file_.hasPicture, {})) Start(*hasPicture);
    if (const auto end = std::exchange(file_.end, {})) End(*end);
}

void MpvVideoPlayer::Start(bool hasPicture) {
    using enum PlayerError::Cause;
    // libmpv would play the audio alone when it cannot decode the picture.
    if (!hasPicture && !file_.isSoundOnly) return file_.hadDecodingTrouble ? Fail({Damaged}) : OnUnplayable(NoDecoder);
    if (seek_) BeginSeek();
    SetPhase(Phase::Playing);
    emit started();
}

void MpvVideoPlayer::End(const mpv_event_end_file& end) {
    using enum PlayerError::Cause;
    switch (end.reason) {
        case MPV_END_FILE_REASON_EOF:
            // Of a local file, there is no connection to lose.
            if (!file_.source.address.isLocalFile() &&
                !Platform::Mpv::HasPlayedAll(file_.position, file_.duration, file_.bytesPlayed, file_.size))
                return Fail({ConnectionLost});
            AbandonFile();
            SetPhase(Phase::Stopped);
            emit ended();
            return;
        case MPV_END_FILE_REASON_ERROR:
            if (end.error == MPV_ERROR_LOADING_FAILED) return OnUnplayable(FileNotFound);
            return OnUnplayable(end.error == MPV_ERROR_UNKNOWN_FORMAT ? UnknownFormat : NoDecoder);
        case MPV_END_FILE_REASON_REDIRECT: return Fail({UnknownFormat});  // a playlist
        default: return;
    }
}

void MpvVideoPlayer::OnUnplayable(PlayerError::Cause error) {
    AbandonFile();
    mpv_->Command({"stop"});  // or its audio may start
    TavuNet::LogExceptionIfFaulted(DiagnoseAsync(file_.source.address, error, statusRequest_.Begin()));
}

/// `error` is what libmpv reports. To libmpv a file whose connection breaks off is a damaged one, so the server is
/// asked for the real reason.
Async::Task<> MpvVideoPlayer::DiagnoseAsync(QUrl address, PlayerError::Cause error, std::stop_token token) {
    using enum PlayerError::Cause;
    if (address.isLocalFile()) co_return Fail({error});
    // The server has made the segments of a playlist for this player, so they are not damaged: they did not arrive.
    if (error != FileNotFound && Platform::Mpv::IsList(address)) co_return Fail({ConnectionLost});
    const int status = co_await TavuNet::GetStatusOfFileAsync(address, token);
    mpvLog.Error("Could not play {0}: status {1}", address, status);
    if (status == 0) Fail({ServerNotFound});
    else if (status == 416) Fail({UnknownFormat});  // the file has no first byte: it is empty
    else if (status == 404) Fail({FileNotFound});
    else if (status < 300 && error != FileNotFound) Fail({error});
    else if (status >= 500 || status < 300) Fail({ConnectionLost});  // now or a moment ago
    else Fail({status >= 400 ? Refused : UnknownFormat});
}

void MpvVideoPlayer::OnLog(const QByteArray& source, const QByteArray& line) {
    mpvLog.Debug("{0}: {1}", source, line.trimmed());
    if (source == "vd") file_.hadDecodingTrouble = true;
    // "Invalid audio PTS: 799.994667 -> 807.994667"
    if (line.startsWith("Invalid audio PTS")) OnAudioJump(Platform::Mpv::ToTime(line.trimmed().split(' ').last()));
    // libmpv would read everything between the old position and the new one.
    if (seek_ && line.startsWith("Seek failed")) Fail({PlayerError::Cause::ConnectionLost});
}

void MpvVideoPlayer::Fail(const PlayerError& error) {
    AbandonFile();
    if (mpv_) mpv_->Command({"stop"});
    SetPhase(Phase::Closed);
    emit failed(error);
}

}  // namespace Tavu
