#include "VideoPlayerFacet.h"

#include <App/Pages/Playback/IMusicPlayer.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Views/Rating/RateReminder.h>
#include <App/Views/Video/Playback/QueueNeighbours.h>
#include <App/Views/Video/Playback/StreamCommands.h>
#include <App/Views/Video/Playback/StreamSelectionSync.h>
#include <App/Views/Video/Playback/VideoTimeline.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Metrics/PlaybackReports.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/Playback/HeardVolume.h>
#include <Foundation/Playback/MediaPlayback.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/RemoteControl/RemoteControlError.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/InnerExceptions.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// After a shorter video the next one starts at once, without the post-play screen.
constexpr auto ShortestWithPostPlay = 5min;

bool IsShort(const TavuItem& video) { return video.Duration() < ShortestWithPostPlay; }

/// Whether nobody needs the controls once the video has ended: another clip follows it at once or, for a clip among
/// photos, the next photo.
bool IsFollowedQuietly(const VideoPlayerPageDataSource& data) {
    if (!data.Options().hasPostPlay) return true;
    const auto next = GetNeighbour(data, GetCurrentQueue(data), 1);
    return next && IsShort(*data.GetItem()) && IsShort(*next);
}

/// How long the display stays on after playback: the next film may follow by itself, or a lost server may come back. A
/// desktop where nobody has touched anything during the last film could turn it off at once.
constexpr auto DisplayRest = 5min;
Async::Task<> ReleaseLaterAsync(DisplayActiveScope, std::stop_token visit) {
    co_await Async::Clock::Current().DelayAsync(DisplayRest, visit);
}

/// Whether the server did not answer, or answered with a server error (5xx).
bool IsServersFault(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const TavuHttpException& answer) {
        return answer.statusCode >= 500;
    } catch (...) {
        return IsOrComesOf<HttpRequestException>(failure);
    }
}

std::shared_ptr<ModelessMessageDataSource> MakeOpeningMessage() {
    return Async::Make<ModelessMessageDataSource>(MessageType::Information, VideoPlayerFacet::tr("Opening…"));
}

/// Shows a message when it takes long until `wait` stops, because the last picture of the previous video stays in view.
Async::Task<> ShowOpeningWhenSlowAsync(std::shared_ptr<VideoPlayerPageDataSource> data, std::stop_token wait) {
    co_await Async::Clock::Current().DelayAsync(LongestQuietStart, wait);
    const auto message = MakeOpeningMessage();
    data->SetModelessMessage(message);
    co_await Async::Stopped(wait).Ended();
    if (data->ModelessMessage() == message.get()) data->SetModelessMessage({});
}

}  // namespace

// The visit.

void VideoPlayerFacet::OnNavigatedTo(NavigationMode, IPageBase&) {
    if (auto* music = IMusicPlayer::Current()) music->Obey(PlayerOrder::Pause());
    visit_.emplace(Token());
    hasOldPicture_ = false;
    isSuspended_ = false;
    BeginFilm(MakeScreen());
    emit playerChanged();

    auto* data = film_->Screen().data.get();
    const auto follow = [this](auto* sender, auto signal, auto hook) {
        connect(sender, signal, visit_->Context(), std::move(hook));
    };
    follow(data, &VideoPlayerPageDataSource::qualityChosen,
           [this](VideoQualitySetting quality) { ChangeQuality(quality); });
    follow(data, &VideoPlayerPageDataSource::streamChosen, [this](TavuStreamType type, int id) {
        LogExceptionIfFaulted(ChangeStreamAsync(film_.get(), type, id, film_->Token()));
    });
    follow(TimelineSenderManager::Current(), &TimelineSenderManager::answered,
           [this](const auto& answer) { film_->OnServerAnswered(answer); });
    follow(ApplicationPlayQueueManager::Current(), &PlayQueueManager::playQueueChanged, [this, data](MediaType type) {
        if (type != data->ContextualMediaType()) return;
        data->OnPlayQueueChanged(GetCurrentQueue(*data));
        if (film_->Playback()) emit changed();
    });
    StartFilm();  // only has an effect when the user comes back: a new page starts the film once its data is loaded
}

VideoScreen VideoPlayerFacet::MakeScreen() {
    auto& volume = Preferences::Current()->VideoPlayerVolume;
    const auto player = makePlayer_();
    player->SetVolume(volume() / 100.0);
    const auto store = [this, player = player.get(), &volume, heard = HeardVolume(volume() / 100.0)]() mutable {
        constexpr double rounding = 1e-6;  // 0.57 * 100 is a little less than 57
        // The next film has its sound also when this one was silenced.
        volume.Set(int(heard.Follow(player->Volume()) * 100 + rounding));
        emit changed();
    };
    connect(player.get(), &VideoPlayer::volumeChanged, visit_->Context(), store);
    auto* data = dynamic_cast<VideoPlayerPageDataSource*>(Page()->UntypedDataSource());
    return {player, Async::Make<VideoSubtitles>(*player), {data->KeepAlive(), data}};
}

void VideoPlayerFacet::BeginFilm(VideoScreen screen) {
    film_ = Async::Make<PlayedFilm>(std::move(screen));
    connect(film_.get(), &PlayedFilm::changed, this, [this, film = film_.get()] {
        if (film->IsStarted()) hasOldPicture_ = false;
        UpdateDisplay();
        emit changed();
    });
    connect(film_.get(), &PlayedFilm::opening, this, [this] {
        LogExceptionIfFaulted(PreparePostPlayAsync(film_->Token()));
        FollowSuspension();
    });
    connect(film_.get(), &PlayedFilm::over, this, [this](PlayedFilm::Next next) {
        if (next == PlayedFilm::Next::Back) return Page()->GoBack();
        LogExceptionIfFaulted(MoveOnAsync(1, next, "postplay", film_->Interrupt()));
    });
    FollowSuspension();  // the application may close before the film opens
}

bool VideoPlayerFacet::IsPlaying() const {
    const PlayerState state = State();
    return state == PlayerState::Opening || state == PlayerState::Buffering || state == PlayerState::Playing ||
           IsBetweenItems();
}

bool VideoPlayerFacet::IsBetweenItems() const {
    if (State() != PlayerState::Stopped) return false;
    const bool isInFilm = film_->Playback() != nullptr;
    if (hasOldPicture_ && !isInFilm) return !film_->IsOver();  // the next item is being loaded
    const auto* players = PlayerSubscriptionManager::Current();
    if (players && players->Player()) return false;  // playback continues there
    const MediaStopReason reason = film_->StopReason();
    const bool hasEnded = reason == MediaStopReason::Completed || (reason == MediaStopReason::NotStopped && isInFilm);
    return hasEnded && IsFollowedQuietly(*film_->Screen().data);
}

QString VideoPlayerFacet::Preview(Time position) const {
    const VideoPlayback* playback = film_ ? film_->Playback() : nullptr;
    const auto place = playback ? playback->Find(std::min(position, playback->Duration() - 1ms)) : std::nullopt;
    if (!place) return {};
    const PartDecision& decision = playback->parts[std::size_t(place->part)].Decision();
    return film_->Screen().data->PreviewThumbnail(*decision.part, place->position);
}

void VideoPlayerFacet::UpdateDisplay() {
    if (IsPlaying() == display_.has_value()) return;
    if (!display_) display_.emplace();
    else LogExceptionIfFaulted(ReleaseLaterAsync(*std::exchange(display_, {}), visit_->Token()));
}

void VideoPlayerFacet::StartFilm() {
    if (film_ && !isSuspended_) film_->Start();
}

void VideoPlayerFacet::FollowSuspension() {
    suspension_.emplace(AppLifetimeStatus::Current()->CancellationToken(), [this] {
        if (film_->IsOver()) return film_->SetPlayWanted(false);  // it may be waiting for its server
        isSuspended_ = true;
        film_->Stop();
    });
}

void VideoPlayerFacet::OnAppResumed() {
    if (!std::exchange(isSuspended_, false) || !film_) return;
    film_->SetPlayWanted(false);  // stays paused, since the user may not be back yet
    StartFilm();
}

void VideoPlayerFacet::OnNavigatedFrom(NavigationMode, IPageBase&) {
    suspension_.reset();  // or a suspension could stop the film once more while it ends here
    const bool wasCompleted = film_->StopReason() == MediaStopReason::Completed;
    LogExceptionIfFaulted(film_->EndAsync(MediaStopReason::Stopped));
    EndPlaybackSession(film_->Screen().data->GetItem().get());
    auto& successes = Preferences::Current()->RateReminderSuccessfulPlaybackCount;
    if (!film_->WasSuccessful()) successes.Set(0);
    else if (wasCompleted) {
        successes.Set(successes() + 1);
        RateReminderHelper::ShowReminder();
    }
    visit_.reset();
    film_.reset();
    display_.reset();
    emit playerChanged();
}

// What the user wants.

Async::Task<> VideoPlayerFacet::ObeyAsync(PlayerOrder::Any order) {
    const auto* streams = std::get_if<PlayerOrder::SetStreams>(&order);
    if (!streams) co_return std::visit([this](const auto& each) { Do(each); }, order);
    if (!film_) throw TavuErrorException(ToError(RemoteControlError::CommandNotSupportedInThisState));
    co_await SetStreamIdsAsync(film_.get(), {streams->video, streams->audio, streams->subtitle}, film_->Token());
}

void VideoPlayerFacet::Do(const PlayerOrder::Play&) {
    if (auto* music = IMusicPlayer::Current()) music->Obey(PlayerOrder::Pause());  // a controller may have started it
    if (!film_) return;
    const auto& data = *film_->Screen().data;
    if (data.IsPostPlayShowing() && data.PostPlay()->NextItem())
        return PlayItem(data.PostPlay()->NextItem()->Item(), "postplay");
    film_->SetPlayWanted(true);
    const MediaStopReason reason = film_->StopReason();
    if (reason == MediaStopReason::Failure || reason == MediaStopReason::Stopped) StartFilm();
}

void VideoPlayerFacet::Do(const PlayerOrder::Pause&) {
    if (film_) film_->SetPlayWanted(false);
}

void VideoPlayerFacet::Do(const PlayerOrder::TogglePlayPause&) {
    IsPlaying() ? Do(PlayerOrder::Pause()) : Do(PlayerOrder::Play());
}

void VideoPlayerFacet::Do(const PlayerOrder::Stop&) {
    if (film_) film_->Stop();
}

void VideoPlayerFacet::Do(const PlayerOrder::StepForward&) {
    if (film_) film_->StepBy(MediaPlayback::StepForwardInterval);
}
void VideoPlayerFacet::Do(const PlayerOrder::StepBack&) {
    if (film_) film_->StepBy(-MediaPlayback::StepBackInterval);
}

void VideoPlayerFacet::Do(const PlayerOrder::SeekTo& order) {
    if (film_) film_->SeekTo(order);
}

/// Setting the volume also unmutes the player, because a controller does not know that it is muted.
void VideoPlayerFacet::Do(const PlayerOrder::SetVolume& order) {
    if (!film_) return;
    Player()->SetVolume(order.level);
    if (order.level > 0) Player()->SetMuted(false);
}

void VideoPlayerFacet::ChangeQuality(VideoQualitySetting setting) {
    auto& data = *film_->Screen().data;
    const VideoQuality* quality = VideoQuality::Find(setting);
    data.userSelectedVideoQuality = *quality;
    data.forceMediaDecision = {};  // ways to play that have failed may work with another quality
    Preferences::Current()->SetVideoQuality(GetMediaLocation(*data.GetItem()), *quality);
    film_->Restart("quality");
}

std::optional<TimelineData> VideoPlayerFacet::GetMediaTimelineData(TimelineDataTargets targets) const {
    return film_ ? GetVideoTimeline(*film_, targets) : std::nullopt;
}

// The next video.

bool VideoPlayerFacet::CanSkipNext() const { return film_ && CanSkip(*film_->Screen().data, 1); }
bool VideoPlayerFacet::CanSkipPrevious() const { return film_ && CanSkip(*film_->Screen().data, -1); }

void VideoPlayerFacet::Skip(int direction) {
    if (!film_ || !CanSkip(*film_->Screen().data, direction)) return;
    const VideoPlayerOptions& options = film_->Screen().data->Options();
    if (const auto& skip = direction > 0 ? options.skipNext : options.skipPrevious) return skip->execute();
    // Adds to a skip that still waits for the server.
    const int distance = direction + (skip_.token.stop_requested() ? 0 : skip_.distance);
    skip_ = {distance, film_->Interrupt()};
    if (!distance) return Do(PlayerOrder::Play());
    LogExceptionIfFaulted(MoveOnAsync(distance, PlayedFilm::Next::AtOnce, "nowplaying", skip_.token));
}

Async::Task<> VideoPlayerFacet::MoveOnAsync(int distance, PlayedFilm::Next next, QString origin,
                                            std::stop_token token) {
    const auto data = film_->Screen().data;
    Do(PlayerOrder::Pause());
    if (const auto& onEnded = data->Options().onEnded) onEnded();
    const auto* players = PlayerSubscriptionManager::Current();
    if (players && players->Player()) co_return;  // playback continues on the selected player
    if (!data->Options().hasPostPlay) co_return;
    if (!data->GetPlayQueue()) co_return Page()->GoBack();
    auto* queues = ApplicationPlayQueueManager::Current();
    if (!queues) co_return;  // the application is closing
    std::optional<Async::Scope> wait(token);
    LogExceptionIfFaulted(ShowOpeningWhenSlowAsync(data, wait->Token()));
    const auto queue =
        co_await queues->TryRefreshPlayQueueAsync(data->ContextualMediaType(), PlayQueueClient::Related::Include);
    wait.reset();
    Async::ThrowIfCanceled(token);
    skip_ = {};
    const auto item = GetNeighbour(*data, queue, distance);
    if (!item) co_return Page()->GoBack();
    if (next == PlayedFilm::Next::AtOnce || (next == PlayedFilm::Next::PostPlay && IsShort(*data->GetItem())))
        co_return PlayItem(item, origin);
    const bool hasFailed = film_->StopReason() == MediaStopReason::Failure;
    data->SetPostPlay(queue, item,
                      hasFailed ? PostPlayDataSource::Previous::Failed : PostPlayDataSource::Previous::Played);
    using enum PostPlayDataSource::Countdown;
    data->ShowPostPlay(next == PlayedFilm::Next::PostPlay ? Yes : No);
    const auto* shown = data->PostPlay();
    const auto suggestions = co_await GetPostPlaySuggestionsAsync(item, token);
    if (data->PostPlay() == shown) data->PostPlay()->SetSuggestions(suggestions);
}

/// Loads the next item for the post-play screen.
Async::Task<> VideoPlayerFacet::PreparePostPlayAsync(std::stop_token token) {
    const auto data = film_->Screen().data;
    auto* queues = ApplicationPlayQueueManager::Current();
    if (!data->GetPlayQueue() || !queues) co_return;  // no queue, or the application is closing
    const auto queue =
        co_await queues->TryRefreshPlayQueueAsync(data->ContextualMediaType(), PlayQueueClient::Related::Include);
    Async::ThrowIfCanceled(token);
    if (!film_->Playback() || data->IsPostPlayShowing()) co_return;
    data->SetPostPlay(queue, GetNeighbour(*data, queue, 1));
    emit changed();
}

void VideoPlayerFacet::PlayItem(std::shared_ptr<TavuItem> item, const QString& origin) {
    if (!film_) return;
    auto* manager = ApplicationPlayQueueManager::Current();
    const auto type = film_->Screen().data->ContextualMediaType();
    const auto id = item->PlayQueueItemId();
    const auto queue = id ? manager->SetSelectedItem(type, *id) : manager->GetPlayQueue(type);
    LogExceptionIfFaulted(ChangeCurrentItemAsync({.queue = queue, .playbackOrigin = origin}));
}

Async::Task<> VideoPlayerFacet::ChangeCurrentItemAsync(PlayQueuePageNavigationParams parameter) {
    if (!film_) co_return;
    const VideoScreen screen = film_->Screen();
    const auto before = screen.data->GetPlayQueue();
    const bool isSameQueue = before && parameter.queue && parameter.queue->IsSameAs(*before);
    // The languages of a trailer say nothing about those of the film that follows.
    const bool isClip = screen.data->GetItem() && screen.data->GetItem()->Type() == TavuItemType::ClipItem;
    const auto mediaBefore = isSameQueue && !isClip ? screen.data->GetMedia() : nullptr;
    hasOldPicture_ = true;
    LogExceptionIfFaulted(film_->EndAsync(MediaStopReason::Skipped));
    BeginFilm(screen);
    const std::stop_token start = film_->Interrupt();
    LogExceptionIfFaulted(film_->ShowOpeningWhenSlowAsync(start));
    co_await LoadAsync(std::move(parameter), mediaBefore, start);
}

/// Tries again for the time of `RetryPeriod`, because a server may fail only for a moment.
Async::Task<> VideoPlayerFacet::LoadAsync(PlayQueuePageNavigationParams parameter,
                                          std::shared_ptr<TavuMedia> mediaBefore, std::stop_token token) {
    const auto data = film_->Screen().data;
    const Time end = Async::Clock::Current().Uptime() + RetryPeriod;
    while (true) {
        std::exception_ptr failure;
        try {
            co_await data->InitializeFromNavigationParameterAsync(parameter, token);
            // Keep the languages of the previous item of the queue, whatever the server would select.
            const auto media = data->GetMedia();
            const auto item = media ? media->Parent() : nullptr;  // of the server, or the copy on this device
            if (mediaBefore && item && data->CanSetStreams())
                co_await TryKeepLanguagesAsync(mediaBefore, item, media, token);
        } catch (...) {
            failure = std::current_exception();
            if (IsOperationCanceledException(failure)) throw;
        }
        if (!failure) co_return StartFilm();
        if (!IsServersFault(failure) || Async::Clock::Current().Uptime() > end) {
            const QString text = FailureText(failure);
            co_await film_->ShowFailureAsync(tr("Unable to play media"), text, token);
            co_return Page()->GoBack();
        }
        data->SetModelessMessage(MakeOpeningMessage());
        parameter.viewOffset = data->initialPosition;  // the queue tells only once that the user starts over
        co_await Async::Clock::Current().DelayAsync(RetryInterval, token);
    }
}

}  // namespace Tavu
