#pragma once

#include <Net/Model/TavuContainer.h>

#include <Async/Task.h>

namespace TavuNet::LeafItemResolver {

/// Collects everything playable in `container`, in its order, in one flat list: the episodes of its shows, the tracks
/// of its albums. Loads one directory after the other from the server, which takes a while for a large library. Any
/// thread with an event loop.
Async::Task<std::shared_ptr<TavuContainer>> ResolveAsync(std::shared_ptr<TavuContainer> container,
                                                         std::stop_token token = {});

}  // namespace TavuNet::LeafItemResolver
