#include "PlayingMusic.h"

#include "MusicPlayer.h"

#include <Foundation/Events/EventManager.h>
#include <Foundation/Library/ItemKeys.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

PlayingMusic::PlayingMusic(QObject* parent) : QObject(parent) {
    if (auto* events = EventManager::Current())
        Platform::Listen(events, &EventManager::selectedPlayerChanged, this, &PlayingMusic::Follow);
    Follow();
}

bool PlayingMusic::IsFrom(TavuItemDataSource* shown) const {
    const auto item = shown ? shown->Item() : nullptr;
    return song_ && item && (KeyOf(*song_) == KeyOf(*item) || IsPartOf(*song_, *item));
}

void PlayingMusic::Follow() {
    following_ = std::make_unique<QObject>();
    for (auto* player : {IMusicPlayer::Get(), IMusicPlayer::Current()}) {
        if (!player) continue;
        const auto* data = static_cast<MusicPlayer*>(player)->DataSource().get();
        const auto update = [this] { Update(); };
        connect(data, &MusicPlayerPageDataSource::nowPlayingChanged, following_.get(), update);
        connect(data, &MusicPlayerPageDataSource::stateChanged, following_.get(), update);
    }
    Update();
}

void PlayingMusic::Update() {
    const auto player = MusicPlayer::Get();
    const bool isOpen = player && player->IsOpen();
    auto song = isOpen ? player->DataSource()->NowPlayingItem() : nullptr;
    const bool isPlaying = song && player->IsPlaying();
    const auto* here = IMusicPlayer::Current();
    const bool isPlayingHere = here && here->IsPlaying();
    if (song == song_ && isPlaying == isPlaying_ && isPlayingHere == isPlayingHere_) return;
    song_ = std::move(song);
    isPlaying_ = isPlaying;
    isPlayingHere_ = isPlayingHere;
    emit changed();
}

}  // namespace Tavu
