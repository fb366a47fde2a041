#include "IMusicPlayer.h"

#include <Foundation/OtherPlayers/PlayerActivity.h>

namespace Tavu {

IMusicPlayer::~IMusicPlayer() {
    auto& player = players_[std::size_t(place_)];
    if (player == this) player = nullptr;  // a successor may have registered already
}

IMusicPlayer* IMusicPlayer::Get() {
    const auto* players = PlayerSubscriptionManager::Current();
    return players && players->Player() ? players_[std::size_t(Place::ControlledPlayer)] : Current();
}

IMusicPlayer* IMusicPlayer::GetHeard() {
    auto* here = Current();
    return here && here->IsOpen() && !IsOpenOnPlayer(TavuNet::MediaType::Music) ? here : Get();
}

void IMusicPlayer::Obey(PlayerOrder::Any order) {
    using namespace PlayerOrder;
    if (std::holds_alternative<TogglePlayPause>(order)) order = IsPlaying() ? Any(Pause()) : Play();
    else if (std::holds_alternative<FastForward>(order)) order = SkipNext();
    else if (std::holds_alternative<Rewind>(order)) order = SkipPrevious();
    CarryOut(order);
}

}  // namespace Tavu
