#include "VideoPlayerFacet.h"

#include <App/Popups/Dialogs.h>
#include <App/Views/Video/Playback/StreamSelectionSync.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Library/ItemActions.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/RemoteControl/PlayerSubscriptionManager.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;
using Force = TimelineSenderManager::Force;

namespace {

constexpr auto ShortestView = 60s;
/// What comes after a short video begins at once.
constexpr auto ShortestWithPostPlay = 5min;

using Item = std::shared_ptr<TavuItem>;

/// The places before and behind what plays. It goes on when somebody takes it out of the queue, whose selection is then
/// what comes next.
std::optional<std::pair<std::ptrdiff_t, std::ptrdiff_t>> GetPlacesAround(const VideoPlayerPageDataSource& data,
                                                                         const PlayQueue& queue) {
    const auto& items = queue.GetContainer()->Children();
    const auto find = [&](std::optional<int> id) {
        return std::ranges::find(items, id, &TavuItem::PlayQueueItemId) - items.begin();
    };
    const auto playing = data.GetItem()->PlayQueueItemId();
    const auto& known = data.GetPlayQueue();
    if (playing && known && known->IsSameAs(queue) && find(playing) == std::ssize(items)) {
        std::ptrdiff_t before = -1;
        for (const Item& item : known->GetContainer()->Children()) {
            if (item->PlayQueueItemId() == playing) return std::pair(before, before + 1);
            if (const auto place = find(item->PlayQueueItemId()); place < std::ssize(items)) before = place;
        }
    }
    const auto id = queue.SelectedItemId();
    if (!id || find(id) == std::ssize(items)) return std::nullopt;  // nobody could tell the entries apart
    return std::pair(find(id) - 1, find(id) + 1);
}

/// The one at `distance` from what plays, or the last before that; null when there is none.
Item GetNeighbour(const VideoPlayerPageDataSource& data, const PlayQueue& queue, int distance) {
    const auto& items = queue.GetContainer()->Children();
    const auto around = GetPlacesAround(data, queue);
    if (!around || (distance < 0 ? around->first < 0 : around->second >= std::ssize(items))) return nullptr;
    const auto place = distance < 0 ? around->first + distance + 1 : around->second + distance - 1;
    return items[std::size_t(std::clamp<std::ptrdiff_t>(place, 0, std::ssize(items) - 1))];
}

std::shared_ptr<PlayQueue> GetQueue(const VideoPlayerPageDataSource& data) {
    auto* manager = ApplicationPlayQueueManager::Current();  // gone when the application ends while a film opens
    return manager ? manager->GetPlayQueue(data.ContextualMediaType()) : nullptr;
}

Async::Task<TavuContainer::Items> GetPostPlaySuggestionsAsync(Item next, std::stop_token token) {
    try {
        const QString address = QStringLiteral("/hubs/metadata/%1/postplay").arg(next->Get("ratingKey"));
        const auto container = co_await TavuClient::FromItem(*next)->GetContainerAsync(address, token);
        TavuContainer::Items items;
        for (const auto& hub : container->Children()) {
            if (hub->Get<int>("more") != 1) continue;
            for (const auto& entry : hub->HubItems())
                if (entry.item) items.push_back(entry.item);
            break;
        }
        co_return items;
    } catch (const TavuException& failure) {
        TavuTrace::Error("[{0}] - {1} getting post-play suggestions: {2}", videoTag,
                         GetInnerExceptionChainText(std::current_exception()), failure.what());
        co_return {};
    }
}

/// It did not answer, or said that it fails.
bool IsServersFault(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const TavuHttpException& answer) {
        return answer.statusCode >= 500;
    } catch (...) {
        return IsOrComesOf<HttpRequestException>(failure);
    }
}

/// In this order: else people would resume in the credits.
Async::Task<> SetWatchedAfterAsync(Async::Task<> lastTimeline, Item item) {
    co_await lastTimeline.Ended();
    co_await SetItemWatchedAsync(item, true);
}

}  // namespace

bool VideoPlayerFacet::IsOver() const {
    using enum MediaStopReason;
    return stopReason_ == Completed || stopReason_ == Failure || stopReason_ == Stopped || stopReason_ == Terminated;
}

Async::Task<> VideoPlayerFacet::EndPlaybackAsync(MediaStopReason reason) {
    const Playback playback = playback_;
    const Data data = GetData();
    if (!data || !data->IsDataLoaded() || (!playback && stopReason_ == reason)) co_return;
    stopReason_ = reason;
    const bool wasStarted = std::exchange(isMediaStarted_, false);
    auto* reports = TimelineSenderManager::Current();
    if (!wasStarted && reports) reports->TellControllers(Force::No);  // they wait for it
    if (!playback) co_return emit changed();
    place_ = {playback->choice.media->Id(), playback->current, position_};
    const PartPlaybackContext part = playback->Current();
    // These are needed until servers know.
    const auto timeline = timeline_;
    const auto player = player_;
    const auto subtitles = subtitles_;
    part_.reset();
    ping_.reset();
    buffering_.reset();
    stallWatch_.reset();
    metrics_.SetPlaying(false);
    player_->Stop();

    std::optional<Async::Task<>> told;
    if (wasStarted) told = reports->TrySendTimelineAsync(Force::Yes, {});
    if (wasStarted && reason != MediaStopReason::Restart) {
        TellHowFarItWent(*playback, *told);
        metrics_.ReportItemEnd(*data, part.Decision(), reason);
    }
    playback_.reset();
    display_.reset();
    termination_.reset();
    data->SetModelessMessage({});
    data->videoTranscodeSessionId.clear();
    emit changed();

    const auto silence = subtitles->StopAsync();
    co_await StopTranscodeSessionAsync(part);
    co_await silence.Ended();
    if (told) co_await told->Ended();
}

void VideoPlayerFacet::TellHowFarItWent(const VideoPlayback& playback, const Async::Task<>& lastTimeline) {
    const auto& item = GetData()->GetItem();
    const Time position = playback.ToPositionInItem(position_);
    if (stopReason_ == MediaStopReason::Completed || playback.IsWatchedAt(position_)) {
        item->SetViewOffset(0ms);
        LogExceptionIfFaulted(SetWatchedAfterAsync(lastTimeline, item));
    } else if (position >= ShortestView) {
        auto* events = EventManager::Current();
        emit events->itemViewed(item, position);
    }
}

Async::Task<> VideoPlayerFacet::CloseVideoPlayerAsync(MediaStopReason reason, std::stop_token token) {
    const Data data = GetData();
    const auto termination = termination_;
    const bool isKnown = !termination || termination->WasRead(*data);
    LogExceptionIfFaulted(EndPlaybackAsync(reason));
    if (!isKnown) ShowTerminationDialog(*termination);
    co_await MoveOnAsync(1, termination ? PostPlay::No : PostPlay::Yes, "postplay", token);
}

// What comes next.

bool VideoPlayerFacet::CanSkipNext() const {
    const Data data = GetData();
    if (!data) return false;
    if (const auto& skip = data->Options().skipNext) return skip->isPossible();
    const auto queue = GetQueue(*data);
    return queue && GetNeighbour(*data, *queue, 1);
}

bool VideoPlayerFacet::CanSkipPrevious() const {
    const Data data = GetData();
    if (!data) return false;
    if (const auto& skip = data->Options().skipPrevious) return skip->isPossible();
    const auto queue = GetQueue(*data);
    return queue && GetNeighbour(*data, *queue, -1);
}

void VideoPlayerFacet::SkipNext() {
    if (!CanSkipNext()) return;
    if (const auto& skip = GetData()->Options().skipNext) return skip->execute();
    Skip(1);
}

void VideoPlayerFacet::SkipPrevious() {
    if (!CanSkipPrevious()) return;
    if (const auto& skip = GetData()->Options().skipPrevious) return skip->execute();
    Skip(-1);
}

/// Goes further than a skip that is still under way.
void VideoPlayerFacet::Skip(int distance) {
    if (!skip_.token.stop_requested()) distance += skip_.distance;
    skip_ = {distance, start_.Begin()};
    if (!distance) return Play();
    LogExceptionIfFaulted(MoveOnAsync(distance, PostPlay::No, "nowplaying", skip_.token));
}

Async::Task<> VideoPlayerFacet::MoveOnAsync(int distance, PostPlay postPlay, QString origin, std::stop_token token) {
    const Data data = GetData();
    Pause();
    if (const auto& onEnded = data->Options().onEnded) onEnded();
    const auto* players = PlayerSubscriptionManager::Current();
    if (players && players->Player()) co_return;  // what follows, follows there
    if (!data->Options().hasPostPlay) co_return;
    if (!data->GetPlayQueue()) co_return Page()->GoBack();
    const auto queue = co_await ApplicationPlayQueueManager::Current()->TryRefreshPlayQueueAsync(
        data->ContextualMediaType(), PlayQueueClient::Related::Include);
    Async::ThrowIfCanceled(token);
    skip_ = {};
    const Item item = queue ? GetNeighbour(*data, *queue, distance) : nullptr;
    if (!item) co_return Page()->GoBack();
    if (postPlay == PostPlay::No || data->GetItem()->Duration() < ShortestWithPostPlay)
        co_return PlayItem(item, origin);
    data->SetPostPlay(queue, item);
    data->ShowPostPlay();
    const auto* shown = data->PostPlay();
    const auto suggestions = co_await GetPostPlaySuggestionsAsync(item, token);
    if (data->PostPlay() == shown) data->PostPlay()->SetSuggestions(suggestions);
}

Async::Task<> VideoPlayerFacet::PreparePostPlayAsync() {
    const Data data = GetData();
    if (!data->GetPlayQueue()) co_return;
    const auto queue = co_await ApplicationPlayQueueManager::Current()->TryRefreshPlayQueueAsync(
        data->ContextualMediaType(), PlayQueueClient::Related::Include);
    if (!playback_ || data->IsPostPlayShowing()) co_return;
    data->SetPostPlay(queue, queue ? GetNeighbour(*data, *queue, 1) : nullptr);
    emit changed();
}

void VideoPlayerFacet::PlayItem(Item item, const QString& origin) {
    if (!player_) return;
    auto* manager = ApplicationPlayQueueManager::Current();
    const auto type = GetData()->ContextualMediaType();
    const auto id = item->PlayQueueItemId();
    const auto queue = id ? manager->SetSelectedItem(type, *id) : manager->GetPlayQueue(type);
    LogExceptionIfFaulted(ChangeCurrentItemAsync({.queue = queue, .playbackOrigin = origin}));
}

Async::Task<> VideoPlayerFacet::ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) {
    return ChangeCurrentItemAsync(std::move(parameter), start_.Begin());
}

Async::Task<> VideoPlayerFacet::ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter, std::stop_token token) {
    isPictureOld_ = true;
    LogExceptionIfFaulted(EndPlaybackAsync(MediaStopReason::Skipped));
    timeline_.reset();
    failure_.reset();
    hasPlayed_ = false;
    place_.reset();
    wantedPosition_.reset();
    isPlayWanted_.reset();
    const Data data = GetData();
    const auto before = data->GetPlayQueue();
    const bool isSameQueue = before && parameter.queue && parameter.queue->IsSameAs(*before);
    // Nobody chooses the languages of a trailer before the film.
    const bool isClip = data->GetItem() && data->GetItem()->Type() == TavuItemType::ClipItem;
    const auto mediaBefore = isSameQueue && !isClip ? data->GetMedia() : nullptr;
    const Time end = Async::Clock::Current().Uptime() + Patience;
    while (true) {
        std::exception_ptr failure;
        try {
            co_await data->InitializeFromNavigationParameterAsync(parameter, token);
            if (mediaBefore) co_await KeepLanguagesAsync(mediaBefore, token);
        } catch (...) {
            failure = std::current_exception();
            if (IsOperationCanceledException(failure)) throw;
        }
        if (!failure) co_return co_await StartAsync({}, token);
        if (!IsServersFault(failure) || Async::Clock::Current().Uptime() > end) {
            co_await ShowFailureAsync(tr("Unable to play media"), QString::fromStdString(GetMessage(failure)), token);
            co_return Page()->GoBack();
        }
        data->SetModelessMessage(Async::Make<ModelessMessageDataSource>(MessageType::Information, tr("Opening…")));
        co_await Async::Clock::Current().DelayAsync(PauseBetweenTries, token);
    }
}

/// Of what played before in the same queue, whatever the server would choose.
Async::Task<> VideoPlayerFacet::KeepLanguagesAsync(std::shared_ptr<TavuMedia> before, std::stop_token token) {
    const Data data = GetData();
    if (!data->GetMedia() || !data->CanSetStreams()) co_return;
    try {
        for (const auto type : {TavuStreamType::Audio, TavuStreamType::Subtitle})
            co_await EnsureSimilarStreamIsSelectedAsync(before, data->GetItem(), data->GetMedia(), type, token);
    } catch (const TavuException& failure) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        TavuTrace::Error("[{0}] - {1} keeping the languages: {2}", videoTag,
                         GetInnerExceptionChainText(std::current_exception()), failure.what());
    }
}

}  // namespace Tavu
