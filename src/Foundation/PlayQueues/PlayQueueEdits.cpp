#include "PlayQueueEdits.h"

#include "PlayQueue.h"

#include <Net/Http/TavuClient.h>

#include <map>

namespace Tavu {

using namespace TavuNet;

namespace {

/// Which server has it, whether it is a playlist, and its number there.
using EditedList = std::tuple<QString, bool, std::optional<int>>;

std::map<EditedList, Async::Lock>& AllEdits() {
    static std::map<EditedList, Async::Lock> edits;
    return edits;
}

}  // namespace

Async::Lock EditsOf(const PlayQueue& queue) { return AllEdits()[{queue.ServerId(), queue.IsPlaylist(), queue.Id()}]; }

Async::Lock EditsOf(const TavuItem& playlist) {
    const QString serverId = playlist.Client() ? TavuClient::FromItem(playlist)->DeviceId() : QString();
    return AllEdits()[{serverId, true, playlist.MetadataId()}];
}

Async::Task<> AllEditsAsync(std::stop_token token) {
    for (auto& [list, edits] : AllEdits()) co_await edits.Obtain(token);
}

}  // namespace Tavu
