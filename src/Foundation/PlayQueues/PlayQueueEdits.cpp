#include "PlayQueueEdits.h"

#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuHeaders.h>

#include <map>

namespace Tavu {

using namespace TavuNet;

struct EditTurn::Edits {
    Async::Lock lock;
    std::stop_source list;
};

namespace {

using Edits = std::shared_ptr<EditTurn::Edits>;
/// The server, whether it is a playlist, and its number there.
using EditedList = std::tuple<QString, bool, std::optional<int>>;

/// The lists that are being edited, or that an edit waits for.
std::map<EditedList, std::weak_ptr<EditTurn::Edits>>& AllEdits() {
    static std::map<EditedList, std::weak_ptr<EditTurn::Edits>> edits;
    return edits;
}

Edits EditsOf(const EditedList& list) {
    std::erase_if(AllEdits(), [](const auto& entry) { return entry.second.expired(); });
    auto& known = AllEdits()[list];
    Edits edits = known.lock();
    if (!edits) known = edits = std::make_shared<EditTurn::Edits>();
    return edits;
}

Edits EditsOf(const TavuItem& playlist) {
    const QString serverId = playlist.Client() ? TavuClient::FromItem(playlist)->DeviceId() : QString();
    return EditsOf({serverId, true, playlist.MetadataId()});
}

Async::Task<EditTurn> ObtainAsync(Edits edits, OwnClient client, std::stop_token token) {
    auto turn = co_await edits->lock.Obtain(token);
    co_return EditTurn{edits, std::move(turn), client};
}

}  // namespace

OwnClient MakeOwnClient(std::shared_ptr<const TavuAddressableObject> object) {
    const auto userId = [] { return TavuServerManager::Current()->MyTavuAccount().id; };
    const QString way = object->Client() ? TavuClient::FromItem(*object)->MakeAbsoluteUrl("/") : QString();
    return [=, user = userId()]() -> TavuClient::Pointer {
        if (user == userId()) return TavuClient::FromItem(*object);
        const auto connection = std::make_shared<TavuConnection>(
            ParseAddress(way).adjusted(QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment));
        connection->accessToken = ParseQueryString(way).Get(TavuHeaders::XTavuToken);
        return std::make_shared<TavuClient>(connection);
    };
}

std::shared_ptr<PlayQueue> EditTurn::Own(const PlayQueue& queue) const {
    PlayQueue::Origin origin = queue.GetOrigin();
    origin.client = client;
    return std::make_shared<PlayQueue>(queue.GetContainer(), queue.Type(), origin);
}

std::stop_token EditTurn::ListToken() const { return edits->list.get_token(); }

Async::Task<EditTurn> ObtainEditTurnAsync(const PlayQueue& queue, std::stop_token token) {
    return ObtainAsync(EditsOf({queue.ServerId(), queue.IsPlaylist(), queue.Id()}), MakeOwnClient(queue.GetContainer()),
                       token);
}

Async::Task<EditTurn> ObtainEditTurnAsync(const TavuItem& playlist, std::stop_token token) {
    return ObtainAsync(EditsOf(playlist), {}, token);
}

void EndEditsOf(const TavuItem& playlist) { EditsOf(playlist)->list.request_stop(); }

bool IsAnyEditWaiting() {
    return std::ranges::any_of(AllEdits(), [](const auto& entry) { return !entry.second.expired(); });
}

Async::Task<> AllEditsAsync(std::stop_token token) {
    std::vector<Edits> present;
    for (const auto& [list, edits] : AllEdits())
        if (Edits waiting = edits.lock()) present.push_back(std::move(waiting));
    for (const Edits& edits : present) co_await edits->lock.Obtain(token);
}

}  // namespace Tavu
