#include "AudioPlayer.h"

#include <Net/Http/Proxies.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr Log audioLog{"AudioPlayer"};

const Platform::Mpv::Options audioOptions{
    {"vid", "no"}, {"sid", "no"}, {"audio-display", "no"}, {"gapless-audio", "weak"}};

/// A file that takes longer will never begin: the server may describe it wrongly.
constexpr auto LongestStart = 15s;

/// The length that a server tells for a song differs a little from that of the converted song.
constexpr auto LengthTolerance = 1s;

}  // namespace

std::shared_ptr<AudioPlayer> AudioPlayer::Make(Platform::Mpv::Options options) {
    const auto player = Async::Make<AudioPlayer>();
    options.insert(options.begin(), audioOptions.begin(), audioOptions.end());
    LogExceptionIfFaulted(player->StartAsync(std::move(options)));
    return player;
}

Async::Task<> AudioPlayer::StartAsync(Platform::Mpv::Options options) {
    try {
        mpv_ = co_await Platform::Mpv::StartAsync(std::move(options));
    } catch (const std::exception& failure) {
        startFailure_ = QString::fromUtf8(failure.what());
        audioLog.Error("No music: {0}", startFailure_);
        if (phase_ != Phase::Opening) co_return;
        SetPhase(Phase::Closed);
        co_return emit failed({.detail = startFailure_});
    }
    connect(mpv_.get(), &Platform::Mpv::eventReceived, this, &AudioPlayer::OnEvent);
    for (const char* property : {"time-pos", "duration", "paused-for-cache"}) mpv_->Observe(property);
    SetVolume(volume_);
    SetMuted(isMuted_);
    if (!address_.isEmpty()) Load();
}

void AudioPlayer::Expect(Time position) {
    // When the last file had already ended, its last sound is still being played, and the prepared file may follow.
    if (Drop()) next_ = {};
    const bool hasJumped = std::exchange(position_, position) != position;
    wantedPosition_.reset();
    conversion_ = {};
    duration_ = toldDuration_ = {};
    size_ = bytesPlayed_ = 0;
    isBuffering_ = false;
    if (std::exchange(phase_, Phase::Opening) != Phase::Opening || hasJumped) emit statusChanged();
}

void AudioPlayer::Open(const QUrl& address, Time position, SongConversion conversion) {
    if (phase_ != Phase::Opening) Expect(position);
    address_ = address;
    position_ = position;
    conversion_ = conversion;
    LogExceptionIfFaulted(WatchStartAsync(start_.Begin()));
    const auto next = std::exchange(next_, {});
    if (next.entry && next.address == address && position == 0ms) {
        loading_ = next.loading;
        entry_ = next.entry;
        return mpv_->SetPaused(isPaused_);
    }
    if (mpv_) return Load();
    if (startFailure_.isEmpty()) return;
    SetPhase(Phase::Closed);
    emit failed({.detail = startFailure_});
}

void AudioPlayer::Load() {
    mpv_->SetPaused(isPaused_);
    Platform::Mpv::Options options;
    if (const Time start = position_ - conversion_.begin; start > 0ms)
        options.emplace_back("start", Platform::Mpv::ToSeconds(start));
    loading_ = mpv_->Load(address_, RouteTo(address_), std::move(options));
}

Async::Task<> AudioPlayer::WatchStartAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(LongestStart, token);
    if (phase_ != Phase::Opening) co_return;
    Drop();
    Fail(PlayerError::Cause::Late);
}

void AudioPlayer::SetNext(const QUrl& address) {
    if (std::exchange(next_, {}).loading) mpv_->Command({isCurrent_ ? "playlist-clear" : "stop"});
    if (isCurrent_ && !address.isEmpty())
        next_ = {.address = address, .loading = mpv_->Append(address, RouteTo(address), address_)};
}

void AudioPlayer::Stop() {
    position_ = {};
    End(Phase::Stopped);
}

void AudioPlayer::End(Phase phase) {
    SetNext({});
    Drop();
    phase_ = phase;
    emit statusChanged();  // also when the state is the same: the end of the last file was not announced
}

/// Drops the file that was opened last, even if libmpv has not begun it yet: neither its sound nor its failure matters
/// any more. False when it had ended already.
bool AudioPlayer::Drop() {
    start_.End();
    isCurrent_ = false;
    entry_ = 0;
    address_.clear();
    if (!std::exchange(loading_, 0)) return false;
    mpv_->Command({"stop"});
    return true;
}

void AudioPlayer::SetPosition(Time position) {
    if (phase_ != Phase::Open && phase_ != Phase::Opening) return;
    position_ = position;
    if (phase_ == Phase::Opening) {
        wantedPosition_ = position;
    } else if (CanSeekTo(position)) {
        seeking_ = mpv_->Command({"seek", Platform::Mpv::ToSeconds(position - conversion_.begin), "absolute+exact"});
    } else {
        return emit leftStream(position);
    }
    emit statusChanged();
}

bool AudioPlayer::CanSeekTo(Time position) const {
    if (conversion_.length == 0ms) return true;
    const Time arrived = conversion_.begin + duration_;
    return position >= conversion_.begin && (position < arrived || arrived + LengthTolerance > conversion_.length);
}

void AudioPlayer::SetVolume(double volume) {
    const double before = std::exchange(volume_, std::clamp(volume, 0.0, 1.0));
    if (mpv_) mpv_->Set("volume", QByteArray::number(volume_ * 100));
    if (volume_ != before) emit volumeChanged();
}

void AudioPlayer::SetMuted(bool isMuted) {
    const bool isNew = std::exchange(isMuted_, isMuted) != isMuted;
    if (mpv_) mpv_->Set("mute", isMuted ? "yes" : "no");
    if (isNew) emit statusChanged();
}

void AudioPlayer::SetPaused(bool isPaused) {
    if (std::exchange(isPaused_, isPaused) == isPaused) return;
    if (mpv_) mpv_->SetPaused(isPaused);
    if (phase_ == Phase::Open || phase_ == Phase::Opening) emit statusChanged();
}

void AudioPlayer::SetPhase(Phase phase) {
    if (std::exchange(phase_, phase) != phase) emit statusChanged();
}

AudioPlayer::State AudioPlayer::CurrentState() const {
    switch (phase_) {
        case Phase::Closed: return State::Closed;
        case Phase::Opening: return isPaused_ ? State::Paused : State::Opening;
        case Phase::Stopped: return State::Stopped;
        case Phase::Open: break;
    }
    if (isPaused_) return State::Paused;
    return isBuffering_ ? State::Buffering : State::Playing;
}

void AudioPlayer::OnEvent(const mpv_event& event) {
    switch (event.event_id) {
        case MPV_EVENT_COMMAND_REPLY:
            for (const auto& [loading, entry] : {std::tie(loading_, entry_), std::tie(next_.loading, next_.entry)})
                if (event.reply_userdata == loading)
                    entry = Platform::Mpv::Value(event).toMap().value("playlist_entry_id").toLongLong();
            if (event.reply_userdata == seeking_) seeking_ = 0;
            return;
        case MPV_EVENT_START_FILE:
            isCurrent_ = static_cast<mpv_event_start_file*>(event.data)->playlist_entry_id == entry_;
            return;
        case MPV_EVENT_LOG_MESSAGE: {
            const auto& message = *static_cast<mpv_event_log_message*>(event.data);
            return audioLog.Debug("{0}: {1}", message.prefix, QByteArray(message.text).trimmed());
        }
        default: break;
    }
    if (!isCurrent_) return;
    switch (event.event_id) {
        case MPV_EVENT_FILE_LOADED:  // a slow server does send the file
            return LogExceptionIfFaulted(WatchStartAsync(start_.Begin()));
        case MPV_EVENT_PLAYBACK_RESTART:
            mpv_->Ask("duration");  // libmpv does not report a duration that equals that of the last file
            mpv_->Ask("file-size");
            SetPhase(Phase::Open);
            if (const auto position = std::exchange(wantedPosition_, {})) SetPosition(*position);
            return;
        case MPV_EVENT_END_FILE: return OnEnd(*static_cast<mpv_event_end_file*>(event.data));
        case MPV_EVENT_GET_PROPERTY_REPLY:
        case MPV_EVENT_PROPERTY_CHANGE:
            return OnChange(static_cast<mpv_event_property*>(event.data)->name, Platform::Mpv::Value(event));
        default: return;
    }
}

void AudioPlayer::OnChange(const QByteArray& property, const QVariant& value) {
    if (!value.isValid()) return;  // properties lose their values when a file is closed
    if (property == "time-pos") {
        if (phase_ != Phase::Open || seeking_) return;
        // Negative until the first sound is played.
        const Time before = std::exchange(position_, conversion_.begin + std::max(Platform::Mpv::ToTime(value), 0ms));
        using std::chrono::floor, std::chrono::seconds;
        if (floor<seconds>(before) != floor<seconds>(position_)) {
            if (size_) mpv_->Ask("stream-pos");
            TellDuration();
        }
        emit positionChanged();
    } else if (property == "file-size") {
        size_ = value.toLongLong();
    } else if (property == "stream-pos") {
        bytesPlayed_ = value.toLongLong();
    } else if (property == "duration") {
        duration_ = Platform::Mpv::ToTime(value);
        // The duration of an endless stream grows with every packet, so only the first one is announced at once.
        if (toldDuration_ == 0ms) TellDuration();
    } else if (std::exchange(isBuffering_, value.toBool()) != value.toBool() && phase_ == Phase::Open) {
        emit statusChanged();
    }
}

void AudioPlayer::TellDuration() {
    if (std::exchange(toldDuration_, Duration()) != Duration()) emit statusChanged();
}

void AudioPlayer::OnEnd(const mpv_event_end_file& end) {
    const bool isEnd = end.reason == MPV_END_FILE_REASON_EOF;
    if (!isEnd && end.reason != MPV_END_FILE_REASON_ERROR && end.reason != MPV_END_FILE_REASON_REDIRECT) return;
    isCurrent_ = false;
    loading_ = 0;
    const Time begin = conversion_.begin;
    // Of a local file, there is no connection to lose.
    if (isEnd && (address_.isLocalFile() ||
                  Platform::Mpv::HasPlayedAll(position_ - begin, Duration() - begin, bytesPlayed_, size_))) {
        phase_ = Phase::Closed;  // not announced, since it does not matter between two tracks
        return emit ended();
    }
    if (!isEnd) audioLog.Error("Could not play the file: {0}", mpv_->ErrorText(end.error));
    // Of a converted song that has ended before the wanted position, the server sends an empty file.
    const bool isEmpty = end.error == MPV_ERROR_UNKNOWN_FORMAT && begin > 0ms;
    if (isEmpty || (end.error == MPV_ERROR_NOTHING_TO_PLAY && phase_ == Phase::Open && position_ > 0ms)) {
        Close();
        return emit foundNothing();
    }
    Fail(isEnd ? PlayerError::Cause::ConnectionLost : PlayerError::Cause::UnknownFormat);
}

void AudioPlayer::Close() {
    SetNext({});  // the failure has to be examined before another file begins
    phase_ = Phase::Closed;
}

void AudioPlayer::Fail(PlayerError::Cause cause) {
    Close();
    emit failed({cause});
}

}  // namespace Tavu
