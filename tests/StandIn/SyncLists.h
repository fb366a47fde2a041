#pragma once

#include "Documents.h"

#include <chrono>
#include <functional>
#include <map>
#include <mutex>

namespace StandIn {

/// What devices are to have of one media server: the account service takes the wishes, the server fulfils them and says
/// how far it is. Both serve it, each on its own thread.
class SyncLists {
public:
    struct Item {
        int id = 0;
        int version = 1;
        QByteArray user, device;
        std::map<QByteArray, QByteArray> wish;    // "Policy/scope": "count", as the user's device put it
        std::map<QByteArray, QByteArray> status;  // "itemsReadyCount": "3", as a test wants it
        std::map<QByteArray, QByteArray> found;   // the same as the server found it, where no test says otherwise
        std::chrono::steady_clock::time_point addedAt = std::chrono::steady_clock::now();

        QByteArray Wish(const QByteArray& name) const { return wish.contains(name) ? wish.at(name) : QByteArray(); }
    };

    /// Of a device; of all of them when it is empty.
    std::vector<Item> Items(const QByteArray& device = {}) const;
    /// False when there is no such item (any more).
    bool Change(int id, const std::function<void(Item&)>& change);
    Item Add(Item item);
    bool Remove(int id);

private:
    mutable std::mutex mutex_;
    std::vector<Item> items_;
};

/// Reads "SyncItem[Policy][scope]=count".
void TakeWishes(SyncLists::Item& item, const Address& address);
void Write(pugi::xml_node parent, const SyncLists::Item& item, const QByteArray& server);
/// Appends the place for the items.
pugi::xml_node AppendSyncList(pugi::xml_document& document, const QByteArray& device);

/// The side of the media server. `look` brings up to date what it found.
void ServeSyncLists(HttpServer& server, std::shared_ptr<SyncLists> lists, const QByteArray& identifier,
                    const std::function<void()>& look);

}  // namespace StandIn
