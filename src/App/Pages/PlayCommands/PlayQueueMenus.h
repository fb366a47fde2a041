#pragma once

#include <App/Pages/Commands/PageCommands.h>
#include <App/Pages/Commands/TavuMenuFlyout.h>

namespace Tavu {

class PlayQueueableDataSource;

/// The menu of the play queue button at this moment, for the selected items or else for the whole page.
TavuMenuFlyout::Commands MakePlayQueueMenu(PlayQueueableDataSource& list);
/// The commands of the page while items are selected.
std::shared_ptr<PageCommands> MakeSelectionCommands(PlayQueueableDataSource& list);
/// The menu of one item of the page. With `canSelect`, it can begin a selection.
TavuMenuFlyout::Commands MakeItemMenu(PlayQueueableDataSource& list, BindableBase& tile, bool canSelect);

}  // namespace Tavu
