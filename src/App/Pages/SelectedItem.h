#pragma once

#include <Foundation/PlayQueues/PlayQueue.h>

/// What a press on a tile or row of a page does. The keyboard is there again when the user comes back. Nothing happens
/// for the placeholder of an item that is still on its way. Main thread only.
namespace Tavu {

class BindableBase;
class PageBase;

/// Plays its item, and then what follows in the list. Answers whether something plays now.
Async::Task<bool> PlaySelectedMediaAsync(PageBase& page, PlayQueue::Container list, BindableBase* tile, QString origin);

/// Plays an item of a hub, with all others that the server lists there.
Async::Task<> PlayHubAsync(PageBase& page, PlayQueue::Item item, TavuNet::MediaType type, QString origin);

/// Opens the page of its item. Until that is there, further presses are ignored.
Async::Task<> NavigateBySelectedItemAsync(PageBase& page, BindableBase* tile, NavigationParameter parameter);

}  // namespace Tavu
