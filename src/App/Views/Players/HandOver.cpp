#include "HandOver.h"

#include "PlayerSelection.h"

#include <App/Pages/PageBase.h>
#include <App/Pages/PlayMedia.h>
#include <Foundation/PlayQueues/ApplicationPlayQueueManager.h>
#include <Foundation/PlayQueues/LocalPlayQueues.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/RemoteControl/PlayerSubscriptionManager.h>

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

}  // namespace

Async::Task<> GoOnThereAsync(PageBase& page, RemotePlayer player, PlayQueuePageNavigationParams playing,
                             TimelineState state, Async::Deferral) {
    const auto kept = page.KeepAlive();
    co_await Async::Enter{Async::Home::Main()};  // when everybody knows of the other player
    const bool isWorthAQuestion = IsLocalPlayerPlaying(playing.queue->Type(), state);
    if (isWorthAQuestion && co_await CheckIfRemotePlayerIsBusyAsync(player)) co_return;
    playing.playbackOrigin = toPlayerOrigin;
    co_await PlayPlayQueueAsync(page, playing, {}, PagePlayMediaFlag::Quiet);
}

Async::Task<> GoOnHereAsync(PageBase& page, RemotePlayer player, PlayQueuePageNavigationParams playing,
                            Async::Deferral deferral) {
    const auto kept = page.KeepAlive();
    const auto queue = playing.queue;
    if (queue->IsSynthetic()) co_return Leave(page);  // only that player can reach it
    const MediaType type = queue->Type();
    const QString reason = PlayerSubscriptionManager::Current()->ReasonOfLoss();
    const auto question = ResumePlaybackLocallyDialog(type, player->name, reason);
    if (co_await Dialogs::AskAsync(question) != ResumePlaybackLocallyDialogOutcome::Yes) co_return Leave(page);

    const auto stop = TrySendPlaybackCommandAsync(player, type, "stop");
    if (reason.isEmpty()) co_await stop;  // one that was lost may not answer
    deferral.reset();
    if (queue->IsLocal() && queue->IsShuffled())
        ShuffleLocalPlayQueueChildren(*queue->GetContainer(), Async::Clock::Current());
    if (!queue->IsLocal())
        co_await ApplicationPlayQueueManager::Current()->TrySetPlayQueueOwnershipAsync(
            queue, Preferences::Current()->DeviceUuid());
    playing.playbackOrigin = fromPlayerOrigin;
    co_await PlayPlayQueueAsync(page, playing, {}, PagePlayMediaFlag::Quiet);
}

}  // namespace Tavu
