#include "HandOver.h"

#include "PlayerSelection.h"

#include <App/Pages/PageBase.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Toast.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/LocalPlayQueues.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/RemoteControl/PlayerSubscriptionManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// For the usage metrics: the user has not pressed play.
const QString toPlayerOrigin = QStringLiteral("companion");
const QString fromPlayerOrigin = QStringLiteral("fallback");

/// The user stays where he was, and knows that he left that player.
void Leave(PageBase& page) {
    if (page.IsInPage() && page.IsRemoteControlPage()) page.GoBack();
}

/// Whoever cannot ask its server may still have a way to what plays.
Async::Task<bool> IsLostAsync(std::shared_ptr<PlayQueue> queue) {
    try {
        co_return co_await PlayQueueManager::IsLostAsync(queue, {});
    } catch (const TavuException&) {
        co_return false;
    }
}

}  // namespace

Async::Task<> GoOnThereAsync(PageBase& page, RemotePlayer player, PlayQueuePageNavigationParams playing,
                             TimelineState state, Async::Deferral) {
    const auto kept = page.KeepAlive();
    co_await Async::Enter{Async::Home::Main()};  // when everybody knows of the other player
    const bool isWorthAQuestion = IsLocalPlayerPlaying(playing.queue->Type(), state);
    if (isWorthAQuestion && co_await CheckIfRemotePlayerIsBusyAsync(player)) co_return;
    const auto lost = co_await IsLostAsync(playing.queue) ? playing.queue : nullptr;
    if (lost) playing.queue = co_await CreateNewPlayQueueAsync(page, GetWishForSame(*lost));
    if (!playing.queue) co_return;
    playing.playbackOrigin = toPlayerOrigin;
    if (co_await PlayPlayQueueAsync(page, playing, {}, PagePlayMediaFlag::Quiet) && lost)
        ApplicationPlayQueueManager::Current()->ResetApplicationPlayQueueIfNecessary(*lost);
}

Async::Task<> GoOnHereAsync(PageBase& page, RemotePlayer player, PlayQueuePageNavigationParams playing,
                            Async::Deferral deferral) {
    const auto kept = page.KeepAlive();
    const auto queue = playing.queue;
    if (queue->IsSynthetic()) co_return Leave(page);  // only that player can reach it
    const MediaType type = queue->Type();
    if (PlayerSubscriptionManager::Current()->IsGoingOnThere(type)) {
        Toast::Show({.title = QObject::tr("Players"),
                     .content = QObject::tr("Disconnected from %1. What plays there goes on.").arg(player->name)});
        co_return Leave(page);
    }
    auto question =
        ResumePlaybackLocallyDialog(type, player->name, PlayerSubscriptionManager::Current()->ReasonOfLoss());
    question.meaning = page.PageScope().Token();
    const auto answer = co_await Dialogs::AskAsync(question);
    if (!page.IsInPage()) co_return;  // another device has taken control of this one, and plays something here
    if (answer != ResumePlaybackLocallyDialogOutcome::Yes) co_return Leave(page);

    LogExceptionIfFaulted(TrySendPlaybackCommandAsync(player, type, "stop"));  // one that is lost never answers
    deferral.reset();
    if (queue->IsLocal() && queue->IsShuffled())
        ShuffleLocalPlayQueueChildren(*queue->GetContainer(), Async::Clock::Current());
    if (co_await IsLostAsync(queue)) playing.queue = co_await CreateNewPlayQueueAsync(page, GetWishForSame(*queue));
    else if (!queue->IsLocal())
        co_await ApplicationPlayQueueManager::Current()->TrySetPlayQueueOwnershipAsync(
            queue, Preferences::Current()->DeviceUuid());
    if (!playing.queue) co_return;
    playing.playbackOrigin = fromPlayerOrigin;
    co_await PlayPlayQueueAsync(page, playing, {}, PagePlayMediaFlag::Quiet);
}

}  // namespace Tavu
