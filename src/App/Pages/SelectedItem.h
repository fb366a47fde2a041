#pragma once

#include <Foundation/Pages/NavigationPage.h>
#include <Foundation/PlayQueues/PlayQueue.h>

/// What happens when the user presses a tile or row of a page. That tile has the keyboard focus again when the user
/// comes back. A press on the placeholder of an item that is still loading does nothing. Main thread only.
namespace Tavu {

class BindableBase;
class PageBase;

/// Plays the item of the tile, and then what follows in the list. Returns whether something plays now.
Async::Task<bool> PlaySelectedMediaAsync(PageBase& page, PlayQueue::Container list, BindableBase* tile, QString origin);

/// Plays an item of a hub, with all others that the server lists there.
Async::Task<> PlayHubAsync(PageBase& page, PlayQueue::Item item, TavuNet::MediaType type, QString origin);

/// Opens the page of the tile's item. Further presses are ignored until that page is open.
Async::Task<> NavigateBySelectedItemAsync(PageBase& page, BindableBase* tile, NavigationParameter parameter);

}  // namespace Tavu
