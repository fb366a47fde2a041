#pragma once

#include <App/Pages/PlayCommands/IPlaylistEditor.h>
#include <Foundation/Pages/IPlaylistView.h>

namespace Tavu {

/// Opens playlists in a `PlayQueuePopup`, those of photos on a page, and shows the popups for adding items to them.
class PlaylistPopups : public IPlaylistView, public IPlaylistEditor {
public:
    void Open(IPageBase& page, std::shared_ptr<TavuNet::TavuItem> playlist, const QRectF& tile) override;
    void AddToPlaylist(PageBase& page, PlaylistContent content, const QRectF& place) override;
};

}  // namespace Tavu
