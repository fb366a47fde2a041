#pragma once

#include <Async/Task.h>
#include <Net/Model/TavuMedia.h>

namespace Tavu {

/// Keeps the languages from one episode to the next: selects in `target`, a version of `item`, the best streams in the
/// languages that were selected in `source`. Leaves the selection as it is when there is no such stream, when the
/// language in `source` is unknown, and when the server refuses. Subtitles that were off are turned off again.
Async::Task<> TryKeepLanguagesAsync(std::shared_ptr<TavuNet::TavuMedia> source, std::shared_ptr<TavuNet::TavuItem> item,
                                    std::shared_ptr<TavuNet::TavuMedia> target, std::stop_token token);

}  // namespace Tavu
