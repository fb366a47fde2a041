#include "PlayerPickerPopup.h"

#include <App/Model/Lists/SmartRefresh.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/FailureText.h>
#include <Async/Sampling.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

/// A search finds many connections at almost the same time, and the list is updated once for all.
constexpr auto samplingTime = 250ms;

/// The search continues when the popup has closed, so that the next popup has its results.
Async::Task<> LookForPlayersAsync(std::shared_ptr<ReferenceCountedProgressBar> progressBar) {
    auto* finder = IServerFinder::Current();
    if (!finder) co_return;
    const ProgressBarScope busy(progressBar);
    co_await AwaitAndIgnoreCancellation(
        finder->LookForPlayersAsync(TavuServerManager::Current()->AppLifetimeCancellationToken()));
}

}  // namespace

QString PlayerPickerItemDataSource::Subtitle() const {
    return isConnecting_ ? Resources::GetString("RemoteControlStatus_Connecting") : player_->product;
}

void PlayerPickerItemDataSource::SetConnecting(bool isConnecting) {
    isConnecting_ = isConnecting;
    OnPropertiesChanged();
}

void PlayerPickerPopup::OnPopupOpening() {
    auto* manager = TavuServerManager::Current();
    const auto refresh = Async::Sampled(samplingTime, Async::Clock::Current(), [this] { Refresh(); });
    Platform::Listen(manager, &TavuServerManager::activeConnectionStateChanged, this, refresh);
    Platform::Listen(manager, &TavuServerManager::connectionDiscovered, this, refresh);
    Platform::Listen(manager, &TavuServerManager::deviceRemoved, this, refresh);
    Platform::Listen(EventManager::Current(), &EventManager::selectedPlayerChanged, this, &PlayerPickerPopup::Close);
    Refresh();
    LogExceptionIfFaulted(LookForPlayersAsync(progressBar_));
}

void PlayerPickerPopup::Refresh() {
    QList<RemotePlayer> players = TavuServerManager::Current()->Players();
    players.removeIf([](const RemotePlayer& player) { return !player->IsAvailable() || player->IsObsolete(); });
    SmartRefresh(
        *players_, players,
        Merge{.key = [](const RemotePlayer& player) { return player->id; },
              .rowKey = [](const PlayerPickerItemDataSource& row) { return row.Player()->id; },
              .make = [](const RemotePlayer& player) { return Async::Make<PlayerPickerItemDataSource>(player); },
              .update = [](PlayerPickerItemDataSource& row, const RemotePlayer& player) { row.SetPlayer(player); }});
}

void PlayerPickerPopup::Choose(PlayerPickerItemDataSource* player) {
    const auto chosen = std::ranges::find(*players_, player, [](const auto& row) { return row.get(); });
    if (chosen != players_->end()) LogExceptionIfFaulted(ConnectAsync(*chosen));
}

Async::Task<> PlayerPickerPopup::ConnectAsync(std::shared_ptr<PlayerPickerItemDataSource> chosen) {
    const RemotePlayer player = chosen->Player();
    QString failure;
    {
        chosen->SetConnecting(true);
        const auto end = qScopeGuard([&] { chosen->SetConnecting(false); });
        try {
            co_return co_await PlayerSubscriptionManager::Current()->SubscribeAsync(player);
        } catch (const TavuException& exception) {
            failure = GetRefusalText(exception, FailureText(std::current_exception(), player->name));
        }
    }
    if (IsOpen()) co_await ShowSimpleDialogAsync(tr("Unable to connect to %1").arg(player->name), failure);
}

}  // namespace Tavu
