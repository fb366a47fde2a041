#pragma once

#include <Foundation/Pages/IPlaylistView.h>

namespace Tavu {

/// Opens playlists in a `PlayQueuePopup`.
class PlaylistPopups : public IPlaylistView {
public:
    void Open(IPageBase& page, std::shared_ptr<TavuNet::TavuItem> playlist, const QRectF& tile) override;
};

}  // namespace Tavu
