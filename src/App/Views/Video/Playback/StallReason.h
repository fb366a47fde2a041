#pragma once

#include "VideoPlayback.h"

#include <App/Views/Video/VideoPlayerPageDataSource.h>

namespace Tavu {

/// Why a part does not arrive fast enough, and what the user can do about it.
Async::Task<QString> DescribeStallAsync(std::shared_ptr<VideoPlayerPageDataSource> data, PartPlaybackContext part,
                                        std::stop_token token);

}  // namespace Tavu
