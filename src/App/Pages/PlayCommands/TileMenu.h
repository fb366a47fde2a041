#pragma once

#include <QPointF>

#include <functional>

namespace Tavu {

class BindableBase;
class PageDataSource;

/// Opens the menu of a tile on a page whose tiles come from different lists, such as the home page: it plays, queues or
/// adds to a playlist only what this tile shows. `place` is in the window. Pages with a list of their own have a
/// `PlayQueueableDataSource` for that.
///
/// `playTile` is what the Play button on a tile does. With it, Play in the menu of an episode does the same, and goes
/// on with the next one.
void OpenTileMenu(PageDataSource& page, BindableBase* tile, QPointF place,
                  std::function<void(BindableBase*)> playTile = {});

}  // namespace Tavu
