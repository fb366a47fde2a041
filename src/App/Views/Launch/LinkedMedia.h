#pragma once

#include <Foundation/PlayQueues/CreatePlayQueueParameters.h>
#include <Foundation/PlayQueues/LaunchArguments.h>

namespace Tavu {

/// Loads what a link names, to be played. Logs and returns none for an unknown server, and for an address that is no
/// media: any web page can open a link. Fails when the server does not answer. Main thread only.
Async::Task<std::optional<CreatePlayQueueParameters>> LoadLinkedMediaAsync(LaunchArguments link, std::stop_token token);

}  // namespace Tavu
