#pragma once

#include "IPageBase.h"

#include <Net/Model/TavuItem.h>
#include <Platform/Process/ProcessWide.h>

#include <QRectF>

namespace Tavu {

/// Shows what is in a playlist, which has no page of its own. Main thread only.
class IPlaylistView : public Platform::ProcessWide<IPlaylistView> {
public:
    virtual ~IPlaylistView() = default;

    /// Over `page`, at the tile that stands at `tile` in the window; in the middle for an empty one. The user plays it
    /// from there.
    virtual void Open(IPageBase& page, std::shared_ptr<TavuNet::TavuItem> playlist, const QRectF& tile) = 0;
};

}  // namespace Tavu
