#pragma once

#include <Async/Task.h>
#include <Net/Model/TavuMedia.h>

namespace Tavu {

/// The next episode begins with the language of the one before: selects in `target`, a version of `item`, the best
/// stream of the language that `source` was played with. Leaves the selection as it is when there is none, or when
/// nobody knows what was heard. Subtitles that were off are off again. Fails with a `TavuException` when the server
/// refuses.
Async::Task<> EnsureSimilarStreamIsSelectedAsync(std::shared_ptr<TavuNet::TavuMedia> source,
                                                 std::shared_ptr<TavuNet::TavuItem> item,
                                                 std::shared_ptr<TavuNet::TavuMedia> target,
                                                 TavuNet::TavuStreamType type, std::stop_token token);

}  // namespace Tavu
