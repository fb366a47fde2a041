#pragma once

#include <App/Controls/Tiles/SelectedItems.h>
#include <Foundation/PlayQueues/PlayQueue.h>
#include <Platform/Process/ProcessWide.h>

#include <QRectF>

namespace Tavu {

class PageBase;

/// What the user wants to have in a playlist.
struct PlaylistContent {
    PlayQueue::Container container;                    ///< the list of a page
    std::optional<TavuNet::MediaType> mediaType = {};  ///< of what is played in the end
    /// Only these of it; null for all. Each leaves the selection when a playlist has it, so that nobody adds it twice.
    std::shared_ptr<SelectedItems> selection = {};
    bool isSmart = false;  ///< a playlist that always has what the list has
};

/// Asks the user for a playlist, a new one or one that is there, puts things into it and shows it. Main thread only.
class IPlaylistEditor : public Platform::ProcessWide<IPlaylistEditor> {
public:
    virtual ~IPlaylistEditor() = default;

    /// Over `page`, at the button or tile that is at `place` in the window.
    virtual void AddToPlaylist(PageBase& page, PlaylistContent content, const QRectF& place) = 0;
};

}  // namespace Tavu
