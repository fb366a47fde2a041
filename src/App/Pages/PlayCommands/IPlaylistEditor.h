#pragma once

#include <App/Controls/Tiles/SelectedItems.h>
#include <Foundation/PlayQueues/PlayQueue.h>
#include <Platform/Process/ProcessWide.h>

#include <QRectF>

namespace Tavu {

class PageBase;

/// What the user wants to add to a playlist.
struct PlaylistContent {
    PlayQueue::Container container;                    ///< the list of a page
    std::optional<TavuNet::MediaType> mediaType = {};  ///< of the items that are played in the end
    /// Only these items of it; null for all. An item leaves the selection once it is in the playlist, so that it is not
    /// added twice.
    std::shared_ptr<SelectedItems> selection = {};
    bool isSmart = false;  ///< makes a smart playlist, which always has what the list has
};

/// Asks the user for a new or existing playlist, adds the content and shows the playlist. Main thread only.
class IPlaylistEditor : public Platform::ProcessWide<IPlaylistEditor> {
public:
    virtual ~IPlaylistEditor() = default;

    /// Asks over `page`, at the button or tile that is at `place` in the window.
    virtual void AddToPlaylist(PageBase& page, PlaylistContent content, const QRectF& place) = 0;
};

}  // namespace Tavu
