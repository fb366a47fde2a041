#pragma once

#include <QPointF>

namespace Tavu {

class BindableBase;
class PageDataSource;

/// Opens the menu of a tile on a page whose tiles come from different lists, such as the home page: it plays, queues or
/// adds to a playlist only what this tile shows. `place` is in the window. Pages with a list of their own have a
/// `PlayQueueableDataSource` for that.
void OpenTileMenu(PageDataSource& page, BindableBase* tile, QPointF place);

}  // namespace Tavu
