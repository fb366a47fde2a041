#pragma once

#include <Net/Model/TavuContainer.h>

#include <Async/Task.h>

namespace TavuNet::LeafItemResolver {

/// Everything in `container` that is played itself, in its order, as one flat list: the episodes of the shows in it,
/// the tracks of the albums. Asks the server for each directory, one after the other, which takes a while in a large
/// library. Any thread with an event loop.
Async::Task<std::shared_ptr<TavuContainer>> ResolveAsync(std::shared_ptr<TavuContainer> container,
                                                         std::stop_token token = {});

}  // namespace TavuNet::LeafItemResolver
