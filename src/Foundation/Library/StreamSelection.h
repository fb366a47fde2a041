#pragma once

#include <Async/Task.h>
#include <Net/Model/TavuItem.h>

/// Selects the audio and subtitle streams with which a video is played. The selection applies to all files of the item,
/// and the server stores it. Main thread only.
namespace Tavu {

/// `TavuStream::NoStreamId` when none is selected.
int GetSelectedStreamId(const TavuNet::TavuMedia& media, TavuNet::TavuStreamType type);
/// The version of the item that has this stream, or any version for `TavuStream::NoStreamId`. Null without one.
std::shared_ptr<TavuNet::TavuMedia> FindMediaWithStream(const TavuNet::TavuItem& item, TavuNet::TavuStreamType type,
                                                        int id);
/// Selects the stream in this document only, without telling the server. `media` is one of the versions of `item`.
void MarkSelectedStream(const TavuNet::TavuItem& item, const TavuNet::TavuMedia& media, TavuNet::TavuStreamType type,
                        int id);
/// Copies the selection to `to`, which is the same item in another document.
void CopySelectedStreams(const TavuNet::TavuItem& from, const TavuNet::TavuItem& to, TavuNet::TavuStreamType type);

/// Selects a stream and tells the server. `media` is one of the versions of `item`. Returns the item with the new
/// selection, which may have been loaded again. Where the server stores no selection for this user, it is made on this
/// device only. Raises `EventManager::itemStreamChanged` in any case; when the server refuses, this fails with a
/// `TavuException`, and the old selection stays.
Async::Task<std::shared_ptr<TavuNet::TavuItem>> SelectStreamAsync(std::shared_ptr<TavuNet::TavuItem> item,
                                                                  std::shared_ptr<TavuNet::TavuMedia> media,
                                                                  TavuNet::TavuStreamType type, int id,
                                                                  std::stop_token token = {});
/// The same for a selection that the user makes. For a downloaded copy, its original server is told as soon as it can
/// be reached.
Async::Task<std::shared_ptr<TavuNet::TavuItem>> ChooseStreamAsync(std::shared_ptr<TavuNet::TavuItem> item,
                                                                  std::shared_ptr<TavuNet::TavuMedia> media,
                                                                  TavuNet::TavuStreamType type, int id);

}  // namespace Tavu
