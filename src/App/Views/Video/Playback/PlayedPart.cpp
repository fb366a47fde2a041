#include "PlayedPart.h"

#include "StallReason.h"

#include <Foundation/Sync/SyncedItems.h>
#include <Foundation/ThisPlayer/TimelineSenderManager.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

constexpr auto LongestStart = 15s;
/// After this time the reason of the stall is shown.
constexpr auto LongestStall = 3s;
/// A server ends conversions that nobody pings.
constexpr auto PingInterval = 30s;
constexpr auto BufferingTimelineInterval = 5s;

/// The audio streams of the file, in the order in which players list them.
std::vector<std::shared_ptr<TavuStream>> GetAudioStreams(const PartDecision& decision) {
    std::vector<std::shared_ptr<TavuStream>> streams;
    for (const auto& stream : decision.part->Streams())
        if (stream->Type() == TavuStreamType::Audio) streams.push_back(stream);
    std::ranges::sort(streams, {}, [](const auto& stream) { return std::pair(stream->Index(), stream->Id()); });
    return streams;
}

/// The index of the selected stream among `GetAudioStreams`; below 0 without one.
int GetSelectedAudioTrack(const PartDecision& decision) {
    const auto streams = GetAudioStreams(decision);
    const auto found = std::ranges::find(streams, decision.part->GetSelectedStream(TavuStreamType::Audio));
    return found == streams.end() ? -1 : int(found - streams.begin());
}

/// The index of the selected subtitles in a file on this device. For all others, the server sends subtitles separately.
std::optional<int> GetSubtitlesInFile(const PartDecision& decision) {
    const auto stream = decision.part->GetSelectedStream(TavuStreamType::Subtitle);
    return stream && IsOnThisDevice(*decision.item) ? stream->Get<std::optional<int>>("index") : std::nullopt;
}

VideoPlayer::Source ToSource(const PartPlaybackContext& part, PlayedPart::Time position) {
    VideoPlayer::Source source{.address = part.source, .startPosition = position - part.streamOffset};
    if (!part.Decision().directPlay) return source;  // a converted stream contains only the selected tracks
    for (const auto& stream : GetAudioStreams(part.Decision()))
        source.audioTracks.push_back({stream->GetFirstOf({"title", "language"}), stream->Get("language"),
                                      stream->Get<std::optional<int>>("index")});
    source.audioTrack = GetSelectedAudioTrack(part.Decision());
    source.subtitles = GetSubtitlesInFile(part.Decision());
    return source;
}

Async::Task<> TrySendAsync(TavuClient::Pointer client, QString address, const char* what, std::stop_token token) {
    try {
        co_await client->GetAsync(address, token);
    } catch (const TavuException&) {
        videoLog.Error("{0} transcode to {1} failed with {2}", what, address, GetTypesAndMessage());
    }
}

}  // namespace

PlayedPart::PlayedPart(VideoScreen screen, std::shared_ptr<PartPlaybackContext> context, Time position,
                       bool isPlayWanted)
    : screen_(std::move(screen)), context_(std::move(context)), position_(position), isPlayWanted_(isPlayWanted) {
    const auto follow = [this](auto signal, auto hook) {
        connect(screen_.player.get(), signal, this, [this, hook](const auto&... arguments) {
            if (!Token().stop_requested()) (this->*hook)(arguments...);
        });
    };
    follow(&VideoPlayer::opened, &PlayedPart::OnOpened);
    follow(&VideoPlayer::started, &PlayedPart::OnStarted);
    follow(&VideoPlayer::ended, &PlayedPart::ended);
    follow(&VideoPlayer::failed, &PlayedPart::failed);
    follow(&VideoPlayer::stateChanged, &PlayedPart::OnStateChanged);
    follow(&VideoPlayer::bufferingProgressChanged, &PlayedPart::ShowBuffering);
    follow(&VideoPlayer::seekCompleted, &PlayedPart::OnSeekCompleted);
    connect(screen_.player.get(), &VideoPlayer::positionChanged, this, [this] {
        if (Token().stop_requested()) return;
        position_ = context_->streamOffset + screen_.player->Position();
        emit positionChanged();
    });
}

// The start.

void PlayedPart::Open() {
    videoLog.Crumb(TavuEventLevel::Debug, "Media loading");
    LogExceptionIfFaulted(screen_.subtitles->StopAsync());  // the subtitles of the previous part
    screen_.data->videoTranscodeSessionId = context_->sessionId;
    screen_.data->OnPartOpening(context_->playback->decision);
    screen_.player->Open(ToSource(*context_, position_));
    LogExceptionIfFaulted(WatchStartAsync(Token()));
}

Async::Task<> PlayedPart::WatchStartAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(LongestQuietStart, token);
    isStartSlow_ = true;
    if (screen_.player->State() == PlayerState::Opening) OnStateChanged();
    co_await Async::Clock::Current().DelayAsync(LongestStart - LongestQuietStart, token);
    const bool isOpen = stalls_ != nullptr;  // the server is slow, but does send the file
    if (isOpen) co_await Async::Clock::Current().DelayAsync(LongestStart, token);
    if (screen_.player->State() == PlayerState::Opening) emit failed({PlayerError::Cause::Late});
}

void PlayedPart::OnOpened() {
    videoLog.Crumb(TavuEventLevel::Debug, "Media opened");
    const Time duration = screen_.player->Duration();
    if (context_->streamOffset == 0ms && duration > 0ms) context_->duration = duration;
    stalls_ = Async::Make<StreamingBufferUnderflowDetectionLogic>(position_, LongestStall);
    connect(stalls_.get(), &StreamingBufferUnderflowDetectionLogic::underflow, this, &PlayedPart::OnUnderflow);
    emit opened();
}

void PlayedPart::OnStarted() {
    videoLog.Crumb(TavuEventLevel::Debug, "Media started");
    const bool isLocked = TavuServerManager::Current()->MyTavuAccount().isLocked;
    hasStarted_ = true;
    isPlayWanted_ && !isLocked ? screen_.player->Play() : screen_.player->Pause();
    OnStateChanged();  // a player that is paused already emits nothing
    screen_.subtitles->Start(context_->playback, context_->sessionId, context_->streamOffset);
    emit started();
}

// The commands of the user.

void PlayedPart::SetPlayWanted(bool isWanted) {
    isPlayWanted_ = isWanted;
    isWanted ? screen_.player->Play() : screen_.player->Pause();
    const PlayerState state = screen_.player->State();
    if (state == PlayerState::Closed || state == PlayerState::Opening) OnStateChanged();  // the player emits nothing
}

void PlayedPart::SeekTo(Time position) {
    position_ = position;
    WatchForStalls(PlayerState::SkipStarted);  // a player always buffers during a seek, which is no stall
    LogExceptionIfFaulted(screen_.player->SeekAsync(position));
}

void PlayedPart::SwitchStream(TavuStreamType type) {
    if (type == TavuStreamType::Audio) {
        screen_.player->SelectAudioTrack(GetSelectedAudioTrack(context_->Decision()));
        // The player has to load the new track from here on. Without a seek, the picture would stand still meanwhile.
        // A file on this device is read at once, and with a seek at this moment libmpv would skip to the next keyframe.
        if (screen_.player->CanSeek() && !context_->source.isLocalFile()) SeekTo(screen_.player->Position());
        return;
    }
    screen_.player->SelectSubtitles(GetSubtitlesInFile(context_->Decision()));
    screen_.subtitles->Start(context_->playback, context_->sessionId, context_->streamOffset);
}

// The state of playback.

PlayerState PlayedPart::State() const {
    const PlayerState state = screen_.player->State();
    // A player pauses at the first picture until it is told to play, which is no pause of the user.
    const bool isOpening = state == PlayerState::Opening || (state == PlayerState::Paused && !hasStarted_);
    if (state != PlayerState::Closed && !isOpening) return state;
    if (!isPlayWanted_) return PlayerState::Paused;
    return state == PlayerState::Closed || isStartSlow_ ? PlayerState::Buffering : PlayerState::Opening;
}

void PlayedPart::OnStateChanged() {
    WatchForStalls(screen_.player->State());
    const PlayerState state = State();
    videoLog.Crumb(TavuEventLevel::Debug, "VideoPlayer state is now {0} ({1})", EnumName(state),
                   screen_.player->Position().count());
    const auto before = std::exchange(state_, state);
    if (state != before) {
        periodicRequests_.End();
        if (state == PlayerState::Paused) LogExceptionIfFaulted(PingAsync(periodicRequests_.Begin()));
        if (state == PlayerState::Buffering) {
            const std::stop_token wait = periodicRequests_.Begin();
            LogExceptionIfFaulted(SendTimelinesWhileBufferingAsync(wait));
            LogExceptionIfFaulted(ReportLongWaitAsync(wait));
        }
        // The reason of a stall stays for its time: on a slow line, the next stall follows soon.
        if (before == PlayerState::Buffering && message_ && !message_->IsError()) HideMessage();
    }
    screen_.data->SetVideoPlayerStatus(GetStatus());
    ShowBuffering();
    emit stateChanged();
}

void PlayedPart::ShowBuffering() {
    if (State() != PlayerState::Buffering) return;
    screen_.data->SetVideoPlayerStatus(GetStatus());
    const auto* shown = screen_.data->ModelessMessage();
    if (!shown || !shown->IsError()) ShowMessage(MessageType::Information, GetStatus());
}

QString PlayedPart::GetStatus() const {
    const VideoPlayer& player = *screen_.player;
    // Not known while the film opens or the player seeks.
    const int percent = player.State() == PlayerState::Buffering ? qRound(player.BufferingProgress() * 100) : 0;
    switch (State()) {
        case PlayerState::Closed: return tr("Closed");
        case PlayerState::Opening: return tr("Opening…");
        case PlayerState::Buffering: return percent ? tr("Buffering… %1%").arg(percent) : tr("Buffering…");
        case PlayerState::Playing: return tr("Playing");
        case PlayerState::Paused: return tr("Paused");
        case PlayerState::Stopped: return tr("Stopped");
        default: return {};
    }
}

void PlayedPart::OnSeekCompleted() {
    WatchForStalls(PlayerState::SkipCompleted);
    WatchForStalls(screen_.player->State());
}

void PlayedPart::WatchForStalls(PlayerState state) {
    if (stalls_) stalls_->OnStatus({state, screen_.player->Position()});
}

void PlayedPart::OnUnderflow() {
    if (Token().stop_requested() || screen_.player->State() != PlayerState::Buffering) return;
    if (!std::exchange(hasStalled_, true)) LogExceptionIfFaulted(ExplainStallAsync(Token()));
}

/// Also at the start and after a seek, where a wait is no underflow, the server may be away.
Async::Task<> PlayedPart::ReportLongWaitAsync(std::stop_token wait) {
    while (true) {
        co_await Async::Clock::Current().DelayAsync(LongestStall, wait);
        const PlayerState state = screen_.player->State();
        if (state == PlayerState::Opening || state == PlayerState::Buffering) emit stalled();
    }
}

Async::Task<> PlayedPart::ExplainStallAsync(std::stop_token token) {
    videoLog.Info("Buffer underflow detected!");
    const QString text = co_await DescribeStallAsync(screen_.data, *context_, token);
    videoLog.Info("{0}", text);
    ShowMessage(MessageType::Error, text);
    co_await Async::Clock::Current().DelayAsync(ModelessMessageDuration::Medium, token);
    HideMessage();
    ShowBuffering();
}

void PlayedPart::ShowMessage(MessageType type, const QString& text) {
    message_ = Async::Make<ModelessMessageDataSource>(type, text);
    screen_.data->SetModelessMessage(message_);
}

void PlayedPart::HideMessage() {
    if (screen_.data->ModelessMessage() == message_.get()) screen_.data->SetModelessMessage({});
}

// Requests that keep the servers informed.

Async::Task<> PlayedPart::PingAsync(std::stop_token token) {
    using namespace UniversalTranscode;
    while (true) {
        co_await Async::Clock::Current().DelayAsync(PingInterval, token);
        if (!context_->sessionId.isEmpty())
            co_await TrySendAsync(context_->client, GetVideoPingTranscodeAddress(context_->sessionId), "Ping", token);
        if (const QString session = screen_.subtitles->StandaloneSession(); !session.isEmpty())
            co_await TrySendAsync(screen_.subtitles->StandaloneServer(), GetSubtitlesPingTranscodeAddress(session),
                                  "Ping", token);
    }
}

Async::Task<> PlayedPart::SendTimelinesWhileBufferingAsync(std::stop_token token) {
    while (true) {
        co_await Async::Clock::Current().DelayAsync(BufferingTimelineInterval, token);
        co_await TimelineSenderManager::Current()->TrySendTimelineAsync(TimelineSenderManager::Force::No, token);
    }
}

Async::Task<> StopConversionAsync(PartPlaybackContext part) {
    if (part.sessionId.isEmpty()) co_return;
    videoLog.Debug("Stopping transcode session {0}", part.sessionId);
    co_await TrySendAsync(part.client, UniversalTranscode::GetVideoStopTranscodeAddress(part.sessionId), "Stop", {});
}

}  // namespace Tavu
