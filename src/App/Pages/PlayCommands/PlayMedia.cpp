#include "PlayMedia.h"

#include <App/Pages/Facets/IMediaPlayerFacet.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/PageBase.h>
#include <App/Pages/PageDataSource.h>
#include <App/Pages/Playback/IMusicPlayer.h>
#include <App/Pages/ServerConsent.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <App/Popups/PlayResumePopup.h>
#include <Async/Together.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Library/ItemActions.h>
#include <Foundation/OtherPlayers/PlayerActivity.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/PlayQueues/PlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Devices/UserToken.h>
#include <Net/Http/Paths.h>
#include <Net/Library/ItemDetails.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Media/MpvLibrary.h>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

using Queue = std::shared_ptr<PlayQueue>;
using Item = PlayQueue::Item;
using Time = std::chrono::milliseconds;

enum class CancelPlayDialogOutcome { Cancel = 0, Play = 1 };

RemotePlayer SelectedPlayer() { return PlayerSubscriptionManager::Current()->Player(); }

/// Loads the player's library ahead of time, while the server is asked for the video. Only for videos, because the
/// library takes more memory than the whole home page.
void LoadVideoPlayer() {
    if (!SelectedPlayer()) LogExceptionIfFaulted(Async::RunInBackground([] { Platform::MpvLibrary::Get(); }));
}

Async::Task<bool> AskAsync(QString title, QString text, std::stop_token token) {
    auto question = SimpleYesNoDialog(title, text);
    question.token = token;
    co_return co_await Dialogs::AskAsync(question) == SimpleYesNoDialogOutcome::Yes;
}

// Questions before something plays.

/// The changed queue that would be lost when something of this type plays; null without one.
Queue FindEditedQueue(const PlayQueueManager& queues, std::optional<MediaType> type, bool isOnPlayer) {
    // Many players play one thing at a time, and end the music for a film. A player that has both keeps both.
    const bool endsOthers = isOnPlayer && type != MediaType::Photo && !queues.GetPlayQueue(type);
    for (const MediaType each : PlayQueueManager::HandledMediaTypes) {
        const Queue queue = endsOthers || each == type ? queues.GetPlayQueue(each) : nullptr;
        if (queue && queue->HasBeenEdited() && !queue->GetContainer()->Children().empty()) return queue;
    }
    return nullptr;
}

/// Asks before something is lost that plays or was put together, here or on the selected player.
Async::Task<bool> MayReplaceQueueAsync(std::optional<MediaType> type, std::stop_token token) {
    const RemotePlayer player = SelectedPlayer();
    const Queue edited = FindEditedQueue(*PlayQueueManager::Get(), type, player != nullptr);
    if (!edited) co_return !type || !WouldInterruptPlayer(*type) || co_await MayInterruptPlayerAsync(player, token);
    const QString question =
        player ? QObject::tr("Clear the contents of the current Play Queue on %1 and play the selection instead?")
                     .arg(player->name)
               : QObject::tr("Clear the contents of the current Play Queue and play the selection instead?");
    const QString kind = QString::fromLatin1(EnumName(edited->Type()));
    co_return co_await AskAsync(QObject::tr("%1 Play Queue").arg(kind), question, token);
}

/// Where the first item begins; none leaves that to the player.
Async::Task<std::optional<Time>> DetermineOffsetAsync(PageBase& page, Item item, std::optional<Time> offset,
                                                      std::stop_token token) {
    if (offset || !item || !item->IsMediaItem()) co_return offset;
    const Time resume = co_await FindResumeOffsetAsync(item, token);
    if (resume < 1s) co_return 0ms;  // the question would be about 00:00
    switch (co_await page.ShowRestartResumeDialogAsync(item, token)) {
        case RestartResumeDecision::Cancel: throw Async::OperationCanceled();
        case RestartResumeDecision::Restart: co_return 0ms;
        case RestartResumeDecision::Resume: break;
    }
    co_return resume;
}

/// Another player gets files of this device only while this device acts as a server. Asks whether it may.
Async::Task<bool> MayServeAsync(Item item, std::stop_token token) {
    const RemotePlayer player = SelectedPlayer();
    auto& isServing = Preferences::Current()->ActAsSecondaryServer;
    if (!player || !item || isServing() || !IsOnThisDevice(*item)) co_return true;
    const QString question =
        QObject::tr("Do you want to enable acting as a mobile server in order to cast media on %1?").arg(player->name);
    if (!co_await AskAsync(QObject::tr("Mobile server is disabled"), question, token)) co_return false;
    isServing.Set(true);
    co_return true;
}

/// A queue that this device has put together is on no server, so another player gets only a part of it.
Async::Task<bool> MayCastPartAsync(Queue queue, std::stop_token token) {
    const RemotePlayer player = SelectedPlayer();
    if (!player || !queue->GetContainer()->isArtificial) co_return true;
    const QString question =
        QObject::tr("Only part of your current Play Queue can be cast to %1. Do you want to continue?")
            .arg(player->name);
    co_return co_await AskAsync(QObject::tr("Casting partial content"), question, token);
}

Async::Task<bool> MayCastAsync(Queue queue, Item first, PagePlayMediaFlags flags, std::stop_token token) {
    if (!co_await MayServeAsync(first, token)) co_return false;
    co_return flags.testFlag(PagePlayMediaFlag::Quiet) || co_await MayCastPartAsync(queue, token);
}

QString IdOf(const std::shared_ptr<const TavuClient>& client) { return client ? client->DeviceId() : QString(); }

QString NameOf(const std::shared_ptr<const TavuClient>& client) {
    const auto server = client ? client->Server() : nullptr;
    return server ? server->name : QString();
}

/// Tests whether the whole server is away. The pages say so as soon as it is known.
void TestServerOf(const std::shared_ptr<const TavuClient>& client, PageBase& page) {
    const auto server = client ? TavuServerManager::Current()->FindDevice(client->ConnectionDeviceId()) : nullptr;
    if (server)
        static_cast<void>(server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone,
                                                          page.PageScope().Token()));
}

/// Null after a failure, of which the user has been told.
Async::Task<Queue> CreatePlayQueueAsync(PageBase& page, CreatePlayQueueParameters request, std::stop_token token) {
    QString failure;
    std::exception_ptr cause;
    try {
        const ProgressBarScope busy(&page);
        co_return co_await PlayQueueManager::Get()->CreatePlayQueueAsync(request);
    } catch (const TavuException&) {
        cause = std::current_exception();
        if (IsOperationCanceledException(cause)) throw;
        failure =
            FailureText(std::current_exception(), NameOf(request.container ? request.container->Client() : nullptr));
        page.Trace().Failed("creating a new play queue");
    }
    if (request.playlist && IsNotFound(cause))
        std::rethrow_exception(cause);  // the playlist of a popup is gone, not the item of the page
    if (co_await page.LeaveIfGoneAsync(cause) || !page.IsInPage()) co_return nullptr;
    const auto client = request.container ? request.container->Client() : nullptr;
    TestServerOf(client, page);
    const QString title = QObject::tr("Error creating a new Play Queue");
    if (!co_await TellOfFailureAsync(title, failure, IdOf(client), token)) co_return nullptr;
    co_return co_await CreatePlayQueueAsync(page, request, token);
}

/// A player page whose load failed cannot play something else: it asks whether to try again, and would then go on with
/// what it was opened with.
bool CanPlayOther(const PageBase& page) {
    const auto* data = qobject_cast<const PageDataSource*>(page.UntypedDataSource());
    return !data || data->IsDataLoaded();
}

Async::Task<bool> StartAsync(PageBase& page, PlayQueuePageNavigationParams start, Item selectedItem,
                             PagePlayMediaFlags flags = {}) {
    const Queue queue = start.queue;
    const Item first = selectedItem ? selectedItem : queue->SelectedItem();
    if (!first) {
        page.Trace().Crumb(TavuEventLevel::Warning, "no selected item in PlayPlayQueueAsync");
        co_return false;
    }
    const bool isPageNeeded = !flags.testFlag(PagePlayMediaFlag::WithoutPage);
    if ((isPageNeeded && !page.IsInPage()) || page.IsCovered()) co_return false;

    auto* manager = PlayQueueManager::Get();
    manager->SetCurrentPlayQueue(queue);
    const auto id = selectedItem ? selectedItem->PlayQueueItemId() : std::nullopt;
    if (id) manager->SetSelectedItem(queue->Type(), *id);
    page.Trace().Crumb(TavuEventLevel::Info, "Start playing {0} PQ ({1} items)", EnumName(queue->Type()),
                       queue->ItemCount());

    if (flags.testFlag(PagePlayMediaFlag::WithoutPage)) {
        if (auto* music = dynamic_cast<IMediaPlayerFacet*>(IMusicPlayer::Get()))
            co_await music->ChangeCurrentItemAsync(start);
        co_return true;
    }
    const auto isOf = [&](MediaType type) { return queue->Type() == type; };
    if (!isOf(MediaType::Video) && !isOf(MediaType::Music) && !isOf(MediaType::Photo)) co_return false;
    const auto kind = isOf(MediaType::Music)   ? NavigationPage::MusicPlayerPage
                      : isOf(MediaType::Photo) ? NavigationPage::PhotoGalleryPage
                      : SelectedPlayer()       ? NavigationPage::RemoteVideoPlayerPage
                                               : NavigationPage::VideoPlayerPage;
    const bool isThisPage = page.Kind() == kind && page.IsRemoteControlPage() == (SelectedPlayer() != nullptr);
    const auto player = isThisPage && CanPlayOther(page) ? page.GetFacet<IMediaPlayerFacet>() : nullptr;
    // The video of a song opens over the music player, so that going back leads to the music.
    if (kind == NavigationPage::VideoPlayerPage && page.IsMusicPlayerPage() && !page.IsRemoteControlPage())
        co_return co_await page.NavigateSafelyAsync(kind, start);
    if (!player) co_return co_await OpenInPlaceOfPlayerAsync(page, kind, start);
    LogExceptionIfFaulted(player->ChangeCurrentItemAsync(start));
    co_return true;
}

bool IsSameChoice(const CreatePlayQueueParameters& one, const CreatePlayQueueParameters& other) {
    const auto choice = [](const CreatePlayQueueParameters& of) {
        return std::tie(of.container, of.selectedItem, of.playlist, of.multiSelectedItems,
                        of.directoryAddressToCreateFrom, of.mediaIndex, of.offset, of.shuffle, of.unwatched);
    };
    return choice(one) == choice(other);
}

/// False for the queue of an episode that was played alone, which does not contain the next one. A queue that the user
/// has edited is always kept.
bool CanGoOnWith(const PlayQueue& queue, const TavuItem& item) {
    return !item.IsEpisodeItem() || queue.HasBeenEdited() || queue.GetContainer()->Children().size() > 1;
}

std::stop_source nextRequest, nextChoice;

}  // namespace

void NotePlayRequest() {
    CancelPlayRequests();
    std::exchange(nextChoice, std::stop_source()).request_stop();
    auto* events = EventManager::Current();
    emit events->playRequested();
}

void CancelPlayRequests() {
    PlayRequest::EndCurrent();
    std::exchange(nextRequest, std::stop_source()).request_stop();
}

std::stop_token UntilNextPlayRequest() { return nextRequest.get_token(); }

std::stop_token UntilNextChoice() { return nextChoice.get_token(); }

PlayRequest::PlayRequest(PageBase& page, CreatePlayQueueParameters choice, PagePlayMediaFlags flags)
    : choice_(std::move(choice)), isFromOutside_(flags.testFlag(PagePlayMediaFlag::FromOutside)) {
    const bool isSecondPress = current_ && !isFromOutside_ && !current_->isFromOutside_ &&
                               !current_->token_.stop_requested() && IsSameChoice(choice_, current_->choice_);
    if (!page.IsInPage() || isSecondPress) return;
    NotePlayRequest();
    current_ = this;
    token_ = scope_.emplace(isFromOutside_ ? std::stop_token() : page.PageScope().Token()).Token();
}

PlayRequest::~PlayRequest() {
    if (current_ == this) current_ = nullptr;
}

void PlayRequest::EndCurrent() {
    if (auto* ended = std::exchange(current_, nullptr)) ended->scope_.reset();
}

Async::Task<Time> FindResumeOffsetAsync(Item item, std::stop_token token) {
    constexpr auto patience = 1s;  // the user waits for the picture
    Async::Scope wait(token);
    const auto update = UpdateViewStateAsync(item, wait.Token());
    co_await Async::First(update, Async::Clock::Current().DelayAsync(patience, wait.Token()));
    Async::ThrowIfCanceled(token);
    co_return GetActualViewOffset(*item).value_or(0ms);
}

Async::Task<bool> MayInterruptPlayerAsync(RemotePlayer player, std::stop_token token) {
    using enum CancelPlayDialogOutcome;
    co_return co_await Dialogs::AskAsync(Question<CancelPlayDialogOutcome>{
        .name = "ReplaceRemotePlayerPlaybackSessionDialog",
        .title = player->name,
        .content = QObject::tr("%1 is currently playing other media. Play this anyway?").arg(player->name),
        .commands = {{QObject::tr("Play"), Play}, {QObject::tr("Cancel"), Cancel}},
        .defaultOutcome = Cancel,
        .token = std::move(token)}) == Play;
}

Async::Task<Queue> CreateNewPlayQueueAsync(PageBase& page, CreatePlayQueueParameters request) {
    const std::stop_token token = page.PageScope().Token();
    if (!co_await MayReplaceQueueAsync(request.QueueType(), token)) co_return nullptr;
    co_return co_await CreatePlayQueueAsync(page, request, token);
}

Async::Task<bool> PlayPlayQueueAsync(PageBase& page, PlayQueuePageNavigationParams start, Item selectedItem,
                                     PagePlayMediaFlags flags) {
    NotePlayRequest();
    const Item first = selectedItem ? selectedItem : start.queue->SelectedItem();
    if (!co_await MayCastAsync(start.queue, first, flags, UntilNextPlayRequest())) co_return false;
    co_return co_await StartAsync(page, start, selectedItem, flags);
}

Async::Task<bool> OpenInPlaceOfPlayerAsync(PageBase& page, NavigationPage kind, NavigationParameter parameter) {
    IPageBase* origin = &page;
    for (int i = 0; i < 2 && (origin->IsMediaPlayerPage() || origin->IsRemoteControlPage()); ++i) {
        origin->GoBack();
        if (auto* below = PageNavigation::Current()) origin = below;  // a video may have been opened from the music
    }
    co_return co_await origin->NavigateSafelyAsync(kind, std::move(parameter));
}

Async::Task<bool> PlayNewPlayQueueAsync(PageBase& page, CreatePlayQueueParameters request, PagePlayMediaFlags flags) {
    const UserSession user;
    std::optional<PlayRequest> press;
    if (!request.end.stop_possible()) {
        press.emplace(page, request, flags);
        if (!*press) co_return false;
        request.end = press->Token();
    }
    if (request.QueueType() == MediaType::Video) LoadVideoPlayer();
    const bool hasItems = request.container && !request.container->Children().empty();
    if (!hasItems && !request.playlist && request.directoryAddressToCreateFrom.isEmpty()) {
        co_await ShowSimpleDialogAsync(QObject::tr("Play Queue is empty"),
                                       QObject::tr("The Play Queue does not contain any media"), request.end);
        co_return false;
    }
    if (!co_await MayReplaceQueueAsync(request.QueueType(), request.end)) co_return false;
    request.offset = co_await DetermineOffsetAsync(page, request.selectedItem, request.offset, request.end);
    request.mayPlay = [flags, token = request.end](const Queue& created) {
        return MayCastAsync(created, created->SelectedItem(), flags, token);
    };
    const Queue queue = co_await CreatePlayQueueAsync(page, request, request.end);
    if (!queue) co_return false;
    const PlayQueuePageNavigationParams start{
        .queue = queue, .playbackOrigin = request.origin, .viewOffset = request.offset};
    const auto* latest = dynamic_cast<PageBase*>(PageNavigation::Current());
    if (!latest || !flags.testFlag(PagePlayMediaFlag::FromOutside)) co_return co_await StartAsync(page, start, {});
    // A request from outside is not about the current page, which the choice of a user may hide just now. So wait for a
    // page that the user sees.
    const auto next = co_await NavigationHelper::WaitForNextPageAsync(latest->Token());
    co_return !user.IsOver() && co_await StartAsync(*next, start, {});
}

Async::Task<bool> PlayMediaAsync(PageBase& page, CreatePlayQueueParameters request, PagePlayMediaFlags flags) {
    if (!request.container || request.container->Children().empty()) co_return false;
    const Item first = request.selectedItem ? request.selectedItem : request.container->Children().front();
    if (first->IsMediaItem()) co_return co_await PlayNewPlayQueueAsync(page, request, flags);
    Invariant::Assert(false, fmt::format("Unsupported media type ({0})", EnumName(first->Type())));
    co_return false;
}

Async::Task<bool> PlaySingleVideoAsync(PageBase& page, Item item, std::optional<Time> offset, QString origin) {
    const PlayRequest press(page, {.selectedItem = item, .offset = offset});
    if (!press) co_return false;
    QString failure;
    try {
        const auto details = co_await GetDetailedItemContainerAsync(item, CheckFiles::Yes, press.Token());
        co_return co_await PlayMediaAsync(page, {.container = details,
                                                 .selectedItem = details->Children().front(),
                                                 .origin = origin,
                                                 .offset = offset,
                                                 .end = press.Token()});
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = FailureText(std::current_exception(), NameOf(item->Client()));
        page.Trace().Failed("getting detailed container for {0}", item->Address());
    }
    if (!co_await TellOfFailureAsync(QObject::tr("Error playing video"), failure, IdOf(item->Client()),
                                     UntilNextPlayRequest()))
        co_return false;
    PlayRequest::EndCurrent();
    co_return co_await PlaySingleVideoAsync(page, item, offset, origin);
}

Async::Task<> PlayVideoAtAsync(PageBase& page, Item item, QString address, QString origin) {
    const PlayRequest press(page, {.selectedItem = item, .directoryAddressToCreateFrom = address});
    if (!press) co_return;
    const QString title = QObject::tr("Unable to play media");
    std::shared_ptr<TavuContainer> answer;
    QString failure;
    std::exception_ptr cause;
    {
        const ProgressBarScope busy(&page);
        try {
            answer = co_await TavuClient::FromItem(*item)->GetContainerAsync(address, press.Token());
        } catch (const TavuException& exception) {
            cause = std::current_exception();
            if (IsOperationCanceledException(cause)) throw;
            failure = FailureText(std::current_exception(), NameOf(item->Client()));
            page.Trace().Error("Getting container at {0}: {1}", address, exception.what());
        }
    }
    if (cause && co_await page.LeaveIfGoneAsync(cause)) co_return;
    if (answer && answer->Children().empty()) failure = QObject::tr("There is no media available for playback");
    if (!failure.isEmpty()) {
        if (!co_await TellOfFailureAsync(title, failure, IdOf(item->Client()), UntilNextPlayRequest())) co_return;
        PlayRequest::EndCurrent();
        co_return co_await PlayVideoAtAsync(page, item, address, origin);
    }
    co_await PlayMediaAsync(
        page,
        {.container = answer, .selectedItem = answer->Children().front(), .origin = origin, .end = press.Token()});
}

Async::Task<bool> PlayOnDeckVideoAsync(PageBase& page, Item item, QString origin) {
    const PlayRequest press(page, {.selectedItem = item});
    if (!press) co_return false;
    const Queue current = PlayQueueManager::Get()->GetPlayQueue(MediaType::Video);
    const auto resume = FindResumeOffsetAsync(item, press.Token());  // while the list below loads
    if (const Item entry = current && CanGoOnWith(*current, *item) ? current->GetItem(KeyOf(*item)) : nullptr) {
        LoadVideoPlayer();
        const Time offset = co_await resume;
        const PlayQueuePageNavigationParams start{.queue = current, .playbackOrigin = origin, .viewOffset = offset};
        if (!co_await MayCastAsync(current, entry, {}, press.Token())) co_return false;
        co_return co_await StartAsync(page, start, entry);
    }

    const bool isEpisode = item->IsEpisodeItem(), isShow = item->IsDirectory();
    QString address = isEpisode ? item->Get("parentKey") : item->Address();
    if (isEpisode && !address.endsWith(QLatin1StringView("/children"))) address = CombinePaths(address, "children");
    QString failure;
    try {
        std::optional<ProgressBarScope> busy(&page);
        auto container =
            co_await FindCopiesWithoutServerAsync(TavuClient::FromItem(*item)->DeviceId(), address, press.Token());
        const Item copy = container ? FindCopy(*container, *item) : nullptr;
        if (!copy) container = co_await GetDocumentOfAsync(item, address, press.Token());
        const Time offset = co_await resume;
        busy.reset();
        if (isShow)
            co_return co_await PlayNewPlayQueueAsync(page, {.container = container,
                                                            .origin = origin,
                                                            .queueType = MediaType::Video,
                                                            .end = press.Token(),
                                                            .unwatched = true});
        co_return co_await PlayMediaAsync(page, {.container = container,
                                                 .selectedItem = copy ? copy : item,
                                                 .origin = origin,
                                                 .offset = offset,
                                                 .end = press.Token(),
                                                 .continuous = isEpisode});
    } catch (const TavuException& exception) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        failure = FailureText(std::current_exception(), NameOf(item->Client()));
        auto* events = EventManager::Current();
        if (dynamic_cast<const ItemGoneException*>(&exception)) emit events->itemDeleted(item);
        page.Trace().Failed("getting container at {0}", address);
    }
    if (!page.IsInPage()) co_return false;
    TestServerOf(item->Client(), page);
    if (!co_await TellOfFailureAsync(QObject::tr("Error playing video"), failure, IdOf(item->Client()),
                                     UntilNextPlayRequest()))
        co_return false;
    PlayRequest::EndCurrent();
    co_return co_await PlayOnDeckVideoAsync(page, item, origin);
}

}  // namespace Tavu
