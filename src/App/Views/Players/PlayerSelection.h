#pragma once

#include <App/Popups/Dialogs.h>
#include <Foundation/OtherPlayers/RemotePlayer.h>

/// What plays goes from this device to another player, and back. Main thread only.
namespace Tavu {

class PageBase;

/// Whether what this device plays is worth moving. Paused music is not: people leave it like that for days.
constexpr bool IsLocalPlayerPlaying(TavuNet::MediaType type, TavuNet::TimelineState state) {
    return IsPlaying(state) || (state == TavuNet::TimelineState::Paused && type != TavuNet::MediaType::Music);
}

/// For who has something to hand over to the player that the user has just chosen, and keeps the deferral of
/// `EventManager::selectedPlayerChanged` meanwhile. When the player has media of its own, the user is asked. True when
/// they shall stay: then he is on the page that shows them, and nothing is handed over. Cancelled when the player has
/// gone.
Async::Task<bool> CheckIfRemotePlayerIsBusyAsync(RemotePlayer player);

enum class ResumePlaybackLocallyDialogOutcome { Yes = 0, No = 1 };
/// The user left this player, or it was lost for `reason`: what it played can go on here. Fails with a
/// `std::invalid_argument` for what nobody plays.
Question<ResumePlaybackLocallyDialogOutcome> ResumePlaybackLocallyDialog(TavuNet::MediaType type, const QString& player,
                                                                         const QString& reason = {});

using RemoteTimelines = std::shared_ptr<const TavuNet::TimelineDataContainer>;
/// From where the user controls what the other player plays of this type. `RemoteVideoPlayerPage`, `MusicPlayerPage` or
/// `PhotoGalleryPage` is opened with `timelines`, and takes the place of another player on `page`.
Async::Task<bool> OpenRemotePlayerPageAsync(PageBase& page, TavuNet::MediaType type, RemoteTimelines timelines);

}  // namespace Tavu
