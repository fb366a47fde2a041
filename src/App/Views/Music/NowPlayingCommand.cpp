#include "NowPlayingCommand.h"

#include "PlayQueueUpNextPopup.h"
#include "PlayingMusic.h"

#include <App/Pages/PageBase.h>
#include <Foundation/OtherPlayers/PlayerActivity.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

void NowPlayingCommand::AddTo(PageCommands& commands, PageBase& page) {
    const auto playing = Async::Make<Command>(
        "nowPlaying", Resources::GetString("PageBase_AddNowPlayingButton_Now_Playing"), "play-circle");
    const auto* music = new PlayingMusic(playing.get());
    const auto show = [command = playing.get(), music] {
        const bool isVideoPlaying = IsPlaying(StateOnPlayer(TavuNet::MediaType::Video));
        command->SetToggled(music->IsPlaying() || music->IsPlayingHere() || isVideoPlaying);
    };
    QObject::connect(music, &PlayingMusic::changed, playing.get(), show);
    Platform::Listen(PlayerSubscriptionManager::Current(), &PlayerSubscriptionManager::timelineReceived, playing.get(),
                     show);
    Platform::Listen(EventManager::Current(), &EventManager::selectedPlayerChanged, playing.get(), show);
    show();
    QObject::connect(playing.get(), &Command::triggered, &page, [&page](const QRectF& button) {
        if (!page.CanShowPopup()) return;
        const auto popup = Async::Make<PlayQueueUpNextPopup>(page);
        popup->buttonOriginPoint = QPointF(button.center().x(), button.bottom());
        TavuNet::LogExceptionIfFaulted(popup->ShowAsync(page.PageScope().Token()));
    });
    commands.Add(playing);
}

}  // namespace Tavu
