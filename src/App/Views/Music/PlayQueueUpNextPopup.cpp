#include "PlayQueueUpNextPopup.h"

#include "MusicPlayer.h"

#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/PlayQueues/PlayQueuePopup.h>
#include <Foundation/PlayQueues/PlayQueueManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/RemoteControl/PlayerSubscriptionManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

namespace {

Async::Task<PlayQueue::Item> GetActiveItemAsync(MediaType type) {
    auto* manager = PlayQueueManager::Get();
    auto queue = manager->GetPlayQueue(type);
    if (!queue) queue = co_await manager->TryRefreshPlayQueueAsync(type, PlayQueueManager::Related::Exclude);
    co_return queue ? queue->SelectedItem() : nullptr;
}

/// While the user controls another player, he may want to have it play this.
Async::Task<> CastAsync(PageBase& page, RemotePlayer player, MediaType type) {
    const auto kept = page.KeepAlive();
    const QString kind = QString::fromLatin1(EnumName(type));
    const auto question = SimpleYesNoDialog(
        QObject::tr("Cast %1 Play Queue?").arg(kind),
        QObject::tr("Do you want to cast your %1 Play Queue to the %2 player?").arg(kind, player->name));
    if (co_await Dialogs::AskAsync(question) != SimpleYesNoDialogOutcome::Yes) co_return;
    PlayQueuePageNavigationParams start{.queue = PlayQueueManager::Get()->GetPlayQueue(type),
                                        .playbackOrigin = QStringLiteral("playqueue")};
    if (!start.queue) co_return;
    if (type == MediaType::Music) start.viewOffset = Preferences::Current()->MusicPlayQueueSelectedItemProgress();
    co_await PlayPlayQueueAsync(page, start, {}, PagePlayMediaFlag::Quiet);
}

/// False when this device plays by itself.
bool TryCast(PageBase& page, MediaType type) {
    const RemotePlayer player = PlayerSubscriptionManager::Current()->Player();
    if (player) LogExceptionIfFaulted(CastAsync(page, player, type));
    return player != nullptr;
}

}  // namespace

void PlayQueueUpNextPopup::OnPopupOpening() {
    LogExceptionIfFaulted(LoadAsync());
    if (const auto player = MusicPlayer::Get())
        connect(player->DataSource().get(), &MusicPlayerPageDataSource::nowPlayingChanged, this,
                [this] { LogExceptionIfFaulted(LoadAsync()); });
}

Async::Task<> PlayQueueUpNextPopup::LoadAsync() {
    const ProgressBarScope busy(progressBar_);
    const auto video = GetActiveItemAsync(MediaType::Video), music = GetActiveItemAsync(MediaType::Music);
    if (const auto item = co_await video) video_ = Async::Make<PlayQueueItemDataSource>(item);
    if (const auto item = co_await music) music_ = Async::Make<MusicPlayerItemDataSource>(item);
    emit itemsChanged();
}

void PlayQueueUpNextPopup::OpenVideo() {
    page_.ReportClick("video");
    if (TryCast(page_, MediaType::Video)) return Close();
    const auto queue = Async::Make<PlayQueuePopup>(page_);
    queue->buttonOriginPoint = buttonOriginPoint;
    Close();
    LogExceptionIfFaulted(queue->ShowAsync(page_.PageScope().Token()));
}

void PlayQueueUpNextPopup::OpenMusic() {
    page_.ReportClick("music");
    Close();
    if (TryCast(page_, MediaType::Music)) return;
    LogExceptionIfFaulted(OpenInPlaceOfPlayerAsync(page_, NavigationPage::MusicPlayerPage, {}));
}

}  // namespace Tavu
