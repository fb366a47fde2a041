#pragma once

#include <App/Pages/Commands/PageCommands.h>
#include <App/Pages/Commands/TavuMenuFlyout.h>

namespace Tavu {

class PlayQueueableDataSource;

/// What the menu of the play queue button offers at this moment, for the page or for what is chosen there.
TavuMenuFlyout::Commands MakePlayQueueMenu(PlayQueueableDataSource& list);
/// The commands of the page while several items are being chosen.
std::shared_ptr<PageCommands> MakeSelectionCommands(PlayQueueableDataSource& list);
/// What can be done with one item of the page. With `canSelect`, it can be the first of several that are chosen.
TavuMenuFlyout::Commands MakeItemMenu(PlayQueueableDataSource& list, BindableBase& tile, bool canSelect);

}  // namespace Tavu
