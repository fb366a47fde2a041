#pragma once

#include <App/Popups/Dialogs.h>
#include <Foundation/OtherPlayers/RemotePlayer.h>

/// The questions and pages that belong to playback on another player. Main thread only.
namespace Tavu {

class PageBase;

/// To be called before playback is handed over to the player that the user has just selected. When that player is
/// already playing something, the user is asked. True when this is to go on: then its page is open, and nothing may be
/// handed over. The caller keeps the deferral of `EventManager::selectedPlayerChanged` meanwhile. Cancelled when the
/// player is no longer selected.
Async::Task<bool> CheckIfRemotePlayerIsBusyAsync(RemotePlayer player);

enum class ResumePlaybackLocallyDialogOutcome { Yes = 0, No = 1 };
/// Asks whether to continue on this device what the player has played. The user has left the player, or it was lost for
/// `reason`. Fails with a `std::invalid_argument` for a type that cannot be played.
Question<ResumePlaybackLocallyDialogOutcome> ResumePlaybackLocallyDialog(TavuNet::MediaType type, const QString& player,
                                                                         const QString& reason = {});

using RemoteTimelines = std::shared_ptr<const TavuNet::TimelineDataContainer>;
/// Opens the page that controls media of this type on the selected player: `RemoteVideoPlayerPage`, `MusicPlayerPage`
/// or `PhotoGalleryPage`, with `timelines` as its parameter. When `page` is the page of another player, the new one
/// replaces it.
Async::Task<bool> OpenRemotePlayerPageAsync(PageBase& page, TavuNet::MediaType type, RemoteTimelines timelines);

}  // namespace Tavu
