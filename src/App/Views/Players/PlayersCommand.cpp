#include "PlayersCommand.h"

#include "PlayerPickerPopup.h"
#include "PlayerSelection.h"
#include "SelectedPlayerPopup.h"

#include <App/Pages/Navigation/PageFrame.h>
#include <Foundation/OtherPlayers/PlayerSubscriptionManager.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

RemotePlayer SelectedPlayer() {
    const auto* players = PlayerSubscriptionManager::Current();
    return players ? players->Player() : nullptr;
}

bool ShowsRemotePlayerOf(const PageBase& page, MediaType type) {
    switch (type) {
        case MediaType::Video: return page.Kind() == NavigationPage::RemoteVideoPlayerPage;
        case MediaType::Music: return page.IsMusicPlayerPage() && page.IsRemoteControlPage();
        default: return page.IsPhotoGalleryPage();
    }
}

/// Opens the popup below the button, or above a button in the lower half of the window, where those of players are.
void PutAtButton(ModalDialogBase& popup, const PageBase& page, const QRectF& button) {
    QPointF corner = PageBase::GetDialogLocation(button);
    if (page.Frame() && button.center().y() > page.Frame()->WindowSize().height() / 2) {
        corner.setY(button.top() - 8);
        popup.verticalPosition = ModalDialogBase::VerticalPosition::AboveButton;
    }
    popup.buttonOriginPoint = corner;
    popup.horizontalPosition = ModalDialogBase::HorizontalPosition::LeftOfButton;
}

Async::Task<> ShowPlayersAsync(std::shared_ptr<PageBase> page, QRectF button, std::stop_token visit) {
    if (!SelectedPlayer()) {
        const auto picker = Async::Make<PlayerPickerPopup>();
        PutAtButton(*picker, *page, button);
        co_await picker->ShowAsync(visit);
        co_return;
    }
    const auto selected = Async::Make<SelectedPlayerPopup>();
    PutAtButton(*selected, *page, button);
    const auto type = co_await selected->ShowAsync(visit);
    if (type && SelectedPlayer() && !ShowsRemotePlayerOf(*page, *type))
        co_await OpenRemotePlayerPageAsync(*page, *type, PlayerSubscriptionManager::Current()->LastTimeline());
}

}  // namespace

std::shared_ptr<Command> PlayersCommand::Make(PageBase& page) {
    const auto players =
        Async::Make<Command>("players", Resources::GetString("PageBase_AddRemoteControlButton_Players"), "cast");
    players->SetToggled(SelectedPlayer() != nullptr);
    Platform::Listen(
        EventManager::Current(), &EventManager::selectedPlayerChanged, players.get(),
        [command = players.get()](const auto&, const auto& player) { command->SetToggled(player != nullptr); });
    QObject::connect(players.get(), &Command::triggered, &page, [&page](const QRectF& button) {
        if (page.CanShowPopup())
            LogExceptionIfFaulted(
                ShowPlayersAsync(std::shared_ptr<PageBase>(page.KeepAlive(), &page), button, page.PageScope().Token()));
    });
    return players;
}

void PlayersCommand::AddTo(PageCommands& commands, PageBase& page) { commands.Add(Make(page)); }

}  // namespace Tavu
