#pragma once

#include <Async/Task.h>
#include <Net/Model/TavuMedia.h>

namespace Tavu {

/// The next episode begins with the languages of the one before: selects in `target`, a version of `item`, the best
/// streams of those that `source` was played with. Leaves the selection as it is when there is none, when nobody knows
/// what was heard, and when the server refuses. Subtitles that were off are off again.
Async::Task<> TryKeepLanguagesAsync(std::shared_ptr<TavuNet::TavuMedia> source, std::shared_ptr<TavuNet::TavuItem> item,
                                    std::shared_ptr<TavuNet::TavuMedia> target, std::stop_token token);

}  // namespace Tavu
