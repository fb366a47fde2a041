#include "VideoSubtitles.h"

#include <App/Popups/Toast.h>
#include <Foundation/Library/StreamSelection.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuHttpClient.h>
#include <Net/Http/TavuHttpResponse.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log subtitlesLog{"VideoSubtitles"};
constexpr int mostTries = 3;  // for a server that answers, but not with subtitles
constexpr qint64 pieceSize = 1 << 16;
constexpr VideoSubtitles::Time longestPicture{300};

}  // namespace

VideoSubtitles::VideoSubtitles(VideoPlayer& player, Async::Clock& clock) : player_(player), clock_(clock) {
    const auto show = [this] { ShowAt(player_.Position()); };
    connect(&player, &VideoPlayer::stateChanged, this, show);
    connect(&player, &VideoPlayer::seekCompleted, this, &VideoSubtitles::OnSeekCompleted);
    connect(&player, &VideoPlayer::subtitleTextChanged, this, [this, show](const QString& text) {
        textInFile_ = text.trimmed();
        show();
    });
    if (const auto* preferences = Preferences::Current())
        preferences->SubtitleSize.Follow(this, [this, preferences] {
            SetProperty(size_, preferences->SubtitleSize().value_or(100), &VideoSubtitles::sizeChanged);
        });
}

void VideoSubtitles::Start(std::shared_ptr<PartPlaybackQuality> part, QString videoSession, Time streamOffset) {
    LogExceptionIfFaulted(StopAsync());
    const PartDecision& decision = *part->decision;
    const auto stream = decision.part->GetSelectedStream(TavuStreamType::Subtitle);
    if (stream && !stream->Has("index") && IsLocallySyncedItem(*decision.item))
        return LogExceptionIfFaulted(StartForCopyAsync(part->decision, stream, fetch_.Begin()));
    if (!stream || decision.subtitles != SubtitleDecision::Sidecar) return;
    const bool isStandalone = decision.directPlay;
    fetched_ = {.part = std::move(part),
                .session = isStandalone ? UniversalTranscode::CreateNewSessionId() : std::move(videoSession),
                .isStandalone = isStandalone,
                .streamOffset = streamOffset};
    Fetch();
}

Async::Task<> VideoSubtitles::StartForCopyAsync(std::shared_ptr<PartDecision> copy, std::shared_ptr<TavuStream> stream,
                                                std::stop_token token) {
    if (const QString path = stream->Get("key"); IsServerPath(path)) {
        const auto file = co_await Async::RunInBackground(
            [path, storage = SyncStorage::Current()] { return storage->TryGetFile(path); });
        if (file) co_return player_.ShowSubtitles(*file);
    }
    const auto original = ExtractOriginalPath(copy->item->Address());
    const auto client = original ? TavuClient::FromServer(original->serverId) : nullptr;
    if (!client) co_return;
    const auto container = co_await client->GetContainerAsync(original->path, token);
    auto item = container->Children().empty() ? nullptr : container->Children().front();
    auto media = item ? FindMediaWithStream(*item, TavuStreamType::Subtitle, stream->Id()) : nullptr;
    if (!media) co_return;
    // The server sends only the selected subtitles.
    item = co_await SelectStreamAsync(item, media, TavuStreamType::Subtitle, stream->Id(), token);
    media = FindMediaWithStream(*item, TavuStreamType::Subtitle, stream->Id());
    if (!media || copy->partIndex >= std::ssize(media->Parts())) co_return;
    const auto decision = std::make_shared<PartDecision>(media->Parts()[std::size_t(copy->partIndex)], copy->partIndex);
    decision->directPlay = true;
    decision->subtitles = SubtitleDecision::Sidecar;
    Start(Async::Make<PartPlaybackQuality>(decision), {}, {});
}

Async::Task<> VideoSubtitles::StopAsync() {
    using enum UniversalTranscode::SubtitlesCommand;
    fetch_.End();
    cues_.clear();
    ShowAt({});
    const auto fetched = std::exchange(fetched_, {});
    if (!fetched || !fetched->isStandalone) co_return;
    try {
        const QString address = co_await fetched->part->GetStandaloneSubtitlesTranscodeUriAsync(
            Stop, fetched->session, fetched->begin + fetched->streamOffset, {});
        if (!address.isEmpty()) co_await TavuHttpClient{}.SendAsync({.url = ParseAddress(address)});
    } catch (const TavuException&) {  // the server ends an unused session by itself
    }
}

void VideoSubtitles::Fetch() {
    fetched_->begin = receivedUntil_ = player_.Position();
    isComplete_ = false;
    LogExceptionIfFaulted(FetchAsync(*fetched_, fetch_.Begin()));
}

Async::Task<> VideoSubtitles::FetchAsync(Fetched what, std::stop_token token) {
    using enum UniversalTranscode::SubtitlesCommand;
    const Time offset = what.begin + what.streamOffset;
    const QString address =
        what.isStandalone
            ? co_await what.part->GetStandaloneSubtitlesTranscodeUriAsync(Start, what.session, offset, token)
            : co_await what.part->GetSubtitlesTranscodeUriAsync(what.session, offset, token);
    if (address.isEmpty()) co_return;
    subtitlesLog.Debug("Starting subtitle streaming from {0}", address);
    for (int tries = 1;; ++tries) {
        try {
            const int status = co_await ReadAsync(ParseAddress(address), token);
            const bool isRefused = (status > 400 && status < 500) || (status != 400 && tries >= mostTries);
            if (isComplete_) co_return;
            if (isRefused) co_return TellFailure();
        } catch (const MalformedSubtitles& failure) {
            subtitlesLog.Warning("Malformed caption payload detected: {0}", failure.what());
            co_return TellFailure();
        } catch (const TavuException&) {
            subtitlesLog.Failed(TavuEventLevel::Warning, "while reading subtitles");
        }
        co_await clock_.DelayAsync(RetryPause, token);
    }
}

void VideoSubtitles::TellFailure() {
    if (!std::exchange(fetched_->isFailureTold, true)) Toast::Show({.content = tr("Couldn’t load the subtitles")});
}

Async::Task<int> VideoSubtitles::ReadAsync(QUrl address, std::stop_token token) {
    const auto response = co_await TavuHttpClient{.sendTavuHeaders = false}.SendAsync({.url = address}, token);
    if (!response->IsSuccessStatusCode()) {
        subtitlesLog.Debug("Error {0} ({1}) fetching subtitles from {2}", response->StatusCode(),
                           response->StatusReason(), address);
        co_return response->StatusCode();
    }
    WebVttReader reader;
    while (true) {
        const QByteArray piece = co_await response->ReadAsync(pieceSize, token);
        Add(piece.isEmpty() ? reader.Finish() : reader.Read(piece));
        if (piece.isEmpty()) break;
    }
    subtitlesLog.Debug("Retrieved the complete subtitle stream");
    isComplete_ = true;
    co_return response->StatusCode();
}

void VideoSubtitles::Add(std::vector<SubtitleCue> cues) {
    if (cues.empty()) return;
    for (const SubtitleCue& cue : cues) receivedUntil_ = std::max(receivedUntil_, cue.end);
    cues_.insert(std::make_move_iterator(cues.begin()), std::make_move_iterator(cues.end()));
    ShowAt(player_.Position());
}

void VideoSubtitles::OnSeekCompleted() {
    const Time position = player_.Position();
    ShowAt(position);
    if (!fetched_) return;
    // The server converts from the requested position on, hardly faster than the film plays.
    const bool isThere = position >= fetched_->begin && (isComplete_ || position < receivedUntil_);
    if (!isThere) LogExceptionIfFaulted(FetchAfterSeekAsync(fetch_.Begin()));
}

Async::Task<> VideoSubtitles::FetchAfterSeekAsync(std::stop_token token) {
    co_await clock_.DelayAsync(SeekPause, token);
    Fetch();
}

void VideoSubtitles::ShowAt(Time position) {
    QStringList texts(textInFile_.isEmpty() ? QStringList() : QStringList(textInFile_));
    Time next = Time::max();
    for (const SubtitleCue& cue : cues_) {
        if (cue.begin > position) {
            next = std::min(next, cue.begin);
            break;
        }
        if (cue.end <= position) continue;
        texts += cue.text;
        next = std::min(next, cue.end);
    }
    SetProperty(text_, texts.join('\n'), &VideoSubtitles::textChanged);
    nextChange_.End();
    if (next < Time::max() && player_.State() == PlayerState::Playing)
        LogExceptionIfFaulted(ShowLaterAsync(next - position, next, nextChange_.Begin()));
}

/// Uses the planned `position`, because the player's own is only as exact as one picture, and the text would come one
/// picture late. When the film is further behind, it has stood still meanwhile, for which players have no state.
Async::Task<> VideoSubtitles::ShowLaterAsync(Time wait, Time position, std::stop_token token) {
    co_await clock_.DelayAsync(wait, token);
    const Time actual = player_.Position();
    ShowAt(position > actual + longestPicture ? actual : std::max(position, actual));
}

}  // namespace Tavu
