#include "HandOver.h"

#include "PlayerSelection.h"

#include <App/Pages/PageBase.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Toast.h>
#include <App/Views/Music/RemoteControlMusicPlayerFacet.h>
#include <App/Views/Photos/PhotoGalleryPage.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/OtherPlayers/TimelineMatching.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/LocalPlayQueues.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/RemoteControl/RemoteControlClient.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// The origins of playback for the usage metrics, when the user has not pressed Play.
const QString toPlayerOrigin = QStringLiteral("companion");
const QString fromPlayerOrigin = QStringLiteral("fallback");

/// How long a player may take to show what it was told to.
constexpr auto longestStart = RemoteControlClient::LongestStart;

using Start = PlayQueuePageNavigationParams;
/// Everything that is handed over, in the order in which it starts on the other device.
using Playing = std::vector<Start>;

bool HasNoQueue(const Start& playing) { return !playing.queue; }

PageBase* FindPage() {
    auto* page = dynamic_cast<PageBase*>(PageNavigation::Current());
    return page && page->IsInPage() && !AppLifetimeStatus::Current()->IsSuspending() ? page : nullptr;
}

bool IsPlayedBy(const PageBase& page, const Start& playing) {
    const auto queue = page.IsInPage() ? page.GetPlaying().queue : nullptr;
    return queue && queue->IsSameAs(*playing.queue);
}

/// Closes the page that controlled the player, which the user has left.
void LeaveRemoteControlPage(PageBase& page) {
    if (page.IsInPage() && page.IsRemoteControlPage()) page.GoBack();
}

/// For a player that was lost, when the user is not asked whether to continue here.
void TellOfLoss(const TavuPlayer& player) {
    const QString& reason = PlayerSubscriptionManager::Current()->ReasonOfLoss();
    if (reason.isEmpty()) return;
    Toast::Show(
        {.title = QObject::tr("Players"), .content = QObject::tr("Disconnected from %1: %2").arg(player.name, reason)});
}

/// Whether the server has lost the queue. False when the server does not answer, since the other player may still reach
/// it.
Async::Task<bool> IsLostAsync(std::shared_ptr<PlayQueue> queue) {
    try {
        co_return co_await PlayQueueManager::IsLostAsync(queue, {});
    } catch (const TavuException&) {
        co_return false;
    }
}

/// Music opens no page when something else starts after it.
PagePlayMediaFlags FlagsFor(const Start& each, const Playing& playing) {
    return &each == &playing.back() ? PagePlayMediaFlag::Quiet
                                    : PagePlayMediaFlag::Quiet | PagePlayMediaFlag::WithoutPage;
}

/// The page that opens for photos does not know whether they were a slideshow before.
Async::Task<bool> ContinueSlideshowAsync(Async::Task<bool> start, bool isPlaying) {
    if (!co_await start) co_return false;
    const auto order = isPlaying ? PlayerOrder::Any(PlayerOrder::Play()) : PlayerOrder::Pause();
    if (auto* gallery = dynamic_cast<PhotoGalleryPage*>(PageNavigation::Current()))
        LogExceptionIfFaulted(gallery->ObeyAsync(order, MediaType::Photo));
    co_return true;
}

/// Without `item`, the selected one of the queue starts. Canceled when the user has played something else since the
/// hand-over began. `replaced` tells that, and is renewed here because each start is a play request itself.
Async::Task<bool> StartAsync(PageBase& page, const Start& playing, PlayQueue::Item item, PagePlayMediaFlags flags,
                             std::stop_token& replaced) {
    Async::ThrowIfCanceled(replaced);
    const auto* gallery = playing.queue->Type() == MediaType::Photo ? dynamic_cast<PhotoGalleryPage*>(&page) : nullptr;
    const bool isSlideshow = gallery && gallery->DataSource().IsPlaying();
    const bool hasUserGone = !page.IsInPage() && playing.queue->Type() == MediaType::Music;
    auto start = PlayPlayQueueAsync(page, playing, item, hasUserGone ? flags | PagePlayMediaFlag::WithoutPage : flags);
    replaced = UntilNextChoice();
    return gallery ? ContinueSlideshowAsync(start, isSlideshow) : start;
}

/// Makes the queue anew when the server has lost it. Returns no queue when the user has refused that.
Async::Task<Start> PrepareForPlayerAsync(PageBase& page, Start playing, std::stop_token replaced, std::stop_token) {
    const bool isLost = co_await IsLostAsync(playing.queue);
    Async::ThrowIfCanceled(replaced);
    if (isLost) playing.queue = co_await CreateNewPlayQueueAsync(page, GetRequestToRecreate(*playing.queue));
    playing.playbackOrigin = toPlayerOrigin;
    co_return playing;
}

Async::Task<Start> PrepareForHereAsync(PageBase& page, Start playing, std::stop_token replaced, std::stop_token) {
    const auto queue = playing.queue;
    if (queue->IsLocal() && queue->IsShuffled())
        ShuffleBehindSelectedItem(*queue->GetContainer(), Async::Clock::Current());
    const bool isLost = co_await IsLostAsync(queue);
    Async::ThrowIfCanceled(replaced);
    if (isLost) playing.queue = co_await CreateNewPlayQueueAsync(page, GetRequestToRecreate(*queue));
    else if (!queue->IsLocal())
        co_await ApplicationPlayQueueManager::Current()->TrySetPlayQueueOwnershipAsync(
            queue, Preferences::Current()->DeviceUuid());
    playing.playbackOrigin = fromPlayerOrigin;
    co_return playing;
}

/// The selected player may already be playing something. Then the user decides what continues there: false when the
/// player keeps what it plays.
Async::Task<bool> ContinueOnPlayerAsync(PageBase& page, RemotePlayer player, Playing playing, Async::Deferral,
                                        std::stop_token end) {
    std::stop_token replaced = UntilNextChoice();
    // The player may have had the same queue before. Its reports then select what it played last.
    std::vector<PlayQueue::Item> items;
    for (const Start& each : playing) items.push_back(each.queue->SelectedItem());
    co_await Async::Enter{Async::Home::Main()};  // after all receivers of the signal know the new player
    const std::stop_token selection = PlayerSubscriptionManager::Current()->SelectionToken();
    if (co_await CheckIfRemotePlayerIsBusyAsync(player)) co_return false;
    for (std::size_t i = 0; i < playing.size(); ++i) {
        Start& each = playing[i];
        if (IsPlayedBy(page, each)) {  // a film has gone on behind the question
            each = page.GetPlaying();
            items[i] = each.queue->SelectedItem();
        }
        const auto before = each.queue;
        each = co_await PrepareForPlayerAsync(page, each, replaced, end);
        const auto item = each.queue == before ? items[i] : nullptr;
        const bool isStarted = each.queue && co_await StartAsync(page, each, item, FlagsFor(each, playing), replaced);
        if (isStarted && each.queue != before)
            ApplicationPlayQueueManager::Current()->ResetApplicationPlayQueueIfNecessary(*before);
        Async::ThrowIfCanceled(selection);  // the player has refused, and is being disconnected
    }
    co_return true;
}

/// Asks the player where it is now, because it has gone on behind a question. What it does not tell stays as it was.
Async::Task<Playing> CatchUpAsync(RemotePlayer player, Playing playing) {
    std::optional<TimelineDataContainer> timelines;
    try {
        timelines = co_await TrySendPollCommandAsync(player, nullptr, {});
    } catch (const TavuException&) {
        Log("HandOver").Failed("asking {0} where it is", player->name);
    }
    try {
        if (timelines) co_await CreateRemoteControlClient(player)->UnsubscribeAsync();  // a poll subscribes, too
    } catch (const TavuException&) {
        Log("HandOver").Failed("unsubscribing from {0}", player->name);
    }
    for (Start& each : playing) {
        const auto timeline = timelines ? timelines->GetTimeline(each.queue->Type()) : std::nullopt;
        if (!timeline || timeline->playState.value_or(TimelineState::Stopped) == TimelineState::Stopped) continue;
        const auto entry = FindEntry(*each.queue, *timeline);
        if (!entry) continue;
        if (entry != each.queue->SelectedItem()) {
            each.queue->SetSelectedItemId(entry->PlayQueueItemId());
            each.mediaIndex = timeline->mediaIndex;
        }
        each.viewOffset = GetPositionInItem(*entry, *timeline);
    }
    co_return playing;
}

/// Continues on this device what a player has played that was left or lost, if the user agrees. Otherwise a page that
/// controlled the player closes.
Async::Task<> ContinueHereAsync(PageBase& page, RemotePlayer player, Playing playing, Async::Deferral,
                                std::stop_token end) {
    const auto& players = *PlayerSubscriptionManager::Current();
    // Only the player can reach the media of a synthetic queue.
    std::erase_if(playing, [](const Start& each) { return each.queue->IsSynthetic(); });
    const auto goesOnThere = [&](const Start& each) { return players.ContinuesPlaying(each.queue->Type()); };
    std::erase_if(playing, goesOnThere);
    if (playing.empty()) TellOfLoss(*player);
    if (playing.empty()) co_return LeaveRemoteControlPage(page);
    const QString reasonOfLoss = players.ReasonOfLoss();
    auto question = ResumePlaybackLocallyDialog(playing.back().queue->Type(), player->name, reasonOfLoss);
    question.token = page.PageScope().Token();
    const auto answer = co_await Dialogs::AskAsync(question);
    if (!page.IsInPage()) co_return;  // another device has taken control of this one, and plays something here
    if (answer != ResumePlaybackLocallyDialogOutcome::Yes) co_return LeaveRemoteControlPage(page);
    std::stop_token replaced = UntilNextChoice();
    if (reasonOfLoss.isEmpty()) playing = co_await CatchUpAsync(player, playing);

    // Photos that were never sent to the player are still shown on this device, and their page stays open.
    const bool isWatching = page.IsMediaPlayerPage() && !page.IsRemoteControlPage();
    const auto extra = isWatching ? PagePlayMediaFlag::WithoutPage : PagePlayMediaFlags();
    for (const Start& each : playing)  // not awaited, since a lost player never answers
        LogExceptionIfFaulted(TrySendPlaybackCommandAsync(player, each.queue->Type(), "stop"));
    for (Start& each : playing) {
        each = co_await PrepareForHereAsync(page, each, replaced, end);
        if (each.queue) co_await StartAsync(page, each, {}, FlagsFor(each, playing) | extra, replaced);
    }
}

}  // namespace

HandOver::HandOver(std::shared_ptr<MusicPlayer> music, std::shared_ptr<RemoteControlMusicPlayerFacet> remoteMusic)
    : music_(std::move(music)), remoteMusic_(std::move(remoteMusic)) {
    Platform::Listen(EventManager::Current(), &EventManager::selectedPlayerChanged, this,
                     &HandOver::OnSelectedPlayerChanged);
}

void HandOver::OnSelectedPlayerChanged(const Player& oldPlayer, const Player& newPlayer,
                                       const Async::Deferral& deferral) {
    if (!oldPlayer) {
        remoteMusic_->FollowPlayer();
        return HandOverTo(newPlayer, deferral);
    }
    const auto& players = *PlayerSubscriptionManager::Current();
    // A player that has refused something is still there, and keeps the music that it plays of its own accord.
    const bool hasRefused = !newPlayer && !players.ReasonOfLoss().isEmpty() && !oldPlayer->IsUnavailable();
    const bool isMusicLeft = remoteMusic_->IsWanted() && (!hasRefused || remoteMusic_->HasSentMusic());
    Playing playing;
    // Between two songs nothing plays, but the player has reported that it will continue.
    if (isMusicLeft || players.ContinuesPlaying(MediaType::Music)) playing.push_back(remoteMusic_->GetPlaying());
    remoteMusic_->FollowPlayer();
    PageBase* page = FindPage();
    if (!page) return;
    if (newPlayer) {
        if (page->IsRemoteControlPage() && !page->IsMusicPlayerPage()) page->GoBack();  // its player has gone
        return;
    }
    if (page->IsRemoteControlPage()) playing.push_back(page->GetPlaying());
    std::erase_if(playing, HasNoQueue);
    if (!playing.empty()) return LogExceptionIfFaulted(ContinueHereAsync(*page, oldPlayer, playing, deferral, Token()));
    TellOfLoss(*oldPlayer);
    LeaveRemoteControlPage(*page);
}

void HandOver::HandOverTo(const Player& player, const Async::Deferral& deferral) {
    PageBase* page = FindPage();
    if (!page) return;
    const bool isMusicPlaying = music_->IsPlaying();
    Playing playing;
    if (isMusicPlaying || page->IsMusicPlayerPage()) playing.push_back(music_->GetPlaying());
    playing.push_back(page->GetPlaying());
    std::erase_if(playing, HasNoQueue);
    if (playing.empty()) return;

    // Music whose queue is unknown cannot move, and goes on here.
    const bool isMusicMoving = isMusicPlaying && playing.front().queue->Type() == MediaType::Music;
    if (isMusicMoving) music_->Obey(PlayerOrder::Pause());
    const auto handOver = ContinueOnPlayerAsync(*page, player, playing, deferral, Token());
    LogExceptionIfFaulted(handOver);
    if (isMusicMoving)
        LogExceptionIfFaulted(ResumeUnlessTakenOverAsync(handOver, playing.front(), playing.back().queue->Type(),
                                                         PlayerSubscriptionManager::Current()->SelectionToken()));
}

/// Resumes the music on this device when the selected player keeps what it plays, is lost before it has taken over, or
/// stops the music for what it got last.
Async::Task<> HandOver::ResumeUnlessTakenOverAsync(Async::Task<bool> handOver, PlayQueuePageNavigationParams music,
                                                   MediaType last, std::stop_token selection) {
    try {
        co_await handOver.Ended();  // "Cancel" may end the selection, and still counts
        if (!co_await handOver) music_->Obey(PlayerOrder::Play());
        else if (last != MediaType::Music && co_await HasMusicGivenWayAsync(last, selection))
            co_await ContinueMusicHereAsync(music, selection);
    } catch (const std::exception&) {
        // The failure is in the log already. After the application has closed, nothing begins to play.
        if (Token().stop_requested()) co_return;
        if (selection.stop_requested() && !remoteMusic_->IsWanted())  // otherwise the user is asked
            music_->Obey(PlayerOrder::Play());
    }
}

/// Some players play one thing at a time, and stop the music for photos. The answer is known when the player shows
/// them.
Async::Task<bool> HandOver::HasMusicGivenWayAsync(MediaType last, std::stop_token selection) {
    const auto* players = PlayerSubscriptionManager::Current();
    const auto isKnown = [&] {
        const auto timelines = players->LastTimeline();
        const auto shown = timelines ? timelines->GetTimeline(last) : std::nullopt;
        const bool isShown = shown && shown->playState.value_or(TimelineState::Stopped) != TimelineState::Stopped;
        return isShown && (remoteMusic_->IsPlaying() || !remoteMusic_->IsWanted());
    };
    Async::Scope wait(selection);
    wait.EndAfter(longestStart);
    while (!isKnown() && !wait.Token().stop_requested())
        co_await Async::Emitted(players, &PlayerSubscriptionManager::timelineReceived, wait.Token()).Ended();
    co_return isKnown() && !remoteMusic_->IsPlaying();
}

/// The player has got the queue already, so this device takes it back.
Async::Task<> HandOver::ContinueMusicHereAsync(PlayQueuePageNavigationParams music, std::stop_token selection) {
    if (const auto sent = remoteMusic_->GetPlaying().queue) music.queue = sent;  // its server may have lost the first
    auto* queues = ApplicationPlayQueueManager::Current();
    if (!music.queue->IsLocal())
        co_await queues->TrySetPlayQueueOwnershipAsync(music.queue, Preferences::Current()->DeviceUuid());
    Async::ThrowIfCanceled(selection);  // the player may have been left meanwhile
    queues->SetCurrentPlayQueue(music.queue);
    remoteMusic_->DataSource()->ShowQueue(nullptr);
    const QString player = PlayerSubscriptionManager::Current()->Player()->name;
    Toast::Show(
        {.title = tr("Players"),
         .content = tr("%1 can’t play music at the same time. The music continues on this device.").arg(player)});
    co_await music_->ChangeCurrentItemAsync(music);
}

}  // namespace Tavu
