#pragma once

#include <Foundation/PlayQueues/CreatePlayQueueParameters.h>
#include <Foundation/PlayQueues/LaunchArguments.h>

namespace Tavu {

/// Fetches what a link names, to be played. None, and a line in the log, for a stranger's server and for what is no
/// media: any web page can open a link. Fails when the server does not answer. Main thread only.
Async::Task<std::optional<CreatePlayQueueParameters>> LoadLinkedMediaAsync(LaunchArguments link, std::stop_token token);

}  // namespace Tavu
