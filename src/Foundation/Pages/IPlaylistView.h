#pragma once

#include "IPageBase.h"

#include <Net/Model/TavuItem.h>
#include <Platform/Process/ProcessWide.h>

#include <QRectF>

namespace Tavu {

/// Shows the items of a playlist. Main thread only.
class IPlaylistView : public Platform::ProcessWide<IPlaylistView> {
public:
    virtual ~IPlaylistView() = default;

    /// Opens over `page`, beside the tile with the rectangle `tile` in the window, or in the middle when that is empty.
    /// The user can play the playlist from there. Photos open on a page of their own.
    virtual void Open(IPageBase& page, std::shared_ptr<TavuNet::TavuItem> playlist, const QRectF& tile) = 0;
};

}  // namespace Tavu
