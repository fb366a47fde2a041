#pragma once

#include "VideoPlayback.h"

#include <App/Views/Video/VideoPlayerPageDataSource.h>

namespace Tavu {

/// Tells the user why the data of a part arrive too slowly, and what to do about it.
Async::Task<QString> DescribeStallAsync(std::shared_ptr<VideoPlayerPageDataSource> data, PartPlaybackContext part,
                                        std::stop_token token);

}  // namespace Tavu
