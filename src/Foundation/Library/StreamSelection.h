#pragma once

#include <Async/Task.h>
#include <Net/Model/TavuItem.h>

/// Which sound and subtitles a video is played with. The choice holds for all files of the item, and the server keeps
/// it for the next time. Main thread only.
namespace Tavu {

/// `TavuStream::NoStreamId` when there is none.
int GetSelectedStreamId(const TavuNet::TavuMedia& media, TavuNet::TavuStreamType type);
/// The version that has this stream, or any for `TavuStream::NoStreamId`. Null without one.
std::shared_ptr<TavuNet::TavuMedia> FindMediaWithStream(const TavuNet::TavuItem& item, TavuNet::TavuStreamType type,
                                                        int id);
/// Chooses it in this document alone. `media` is one of the versions of `item`.
void MarkSelectedStream(const TavuNet::TavuItem& item, const TavuNet::TavuMedia& media, TavuNet::TavuStreamType type,
                        int id);
/// What is chosen in `from` is then chosen in `to`, which is the same thing in another document.
void CopySelectedStreams(const TavuNet::TavuItem& from, const TavuNet::TavuItem& to, TavuNet::TavuStreamType type);

/// `media` is one of the versions of `item`. Ends with the item that has the choice in it, and may have come from the
/// server anew. Where the server keeps no choice of this user, it is made on this device alone. Tells everybody
/// (`EventManager::itemStreamChanged`), also when the server refuses: then it fails with a `TavuException`, and all is
/// as it was.
Async::Task<std::shared_ptr<TavuNet::TavuItem>> SelectStreamAsync(std::shared_ptr<TavuNet::TavuItem> item,
                                                                  std::shared_ptr<TavuNet::TavuMedia> media,
                                                                  TavuNet::TavuStreamType type, int id,
                                                                  std::stop_token token = {});
/// The same for a choice that the user makes himself. The server that a copy came from hears of it as soon as it can be
/// reached.
Async::Task<std::shared_ptr<TavuNet::TavuItem>> ChooseStreamAsync(std::shared_ptr<TavuNet::TavuItem> item,
                                                                  std::shared_ptr<TavuNet::TavuMedia> media,
                                                                  TavuNet::TavuStreamType type, int id);

}  // namespace Tavu
