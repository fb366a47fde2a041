#pragma once

#include "Documents.h"

#include <chrono>
#include <functional>
#include <map>
#include <mutex>

namespace StandIn {

/// What users want to sync from one media server to their devices. The account service takes the requests, the media
/// server prepares the files and reports its progress. Both use this object, each on its own thread.
class SyncLists {
public:
    struct Item {
        int id = 0;
        int version = 1;
        QByteArray user, device;
        std::map<QByteArray, QByteArray> options;  // "Policy/scope": "count", as the user has chosen
        std::map<QByteArray, QByteArray> status;   // "itemsReadyCount": "3", as a test imposes it
        std::map<QByteArray, QByteArray> found;    // the real status, used where no test imposes another
        std::chrono::steady_clock::time_point addedAt = std::chrono::steady_clock::now();

        QByteArray Option(const QByteArray& name) const {
            return options.contains(name) ? options.at(name) : QByteArray();
        }
    };

    /// The items for `device`, or for all devices when it is empty.
    std::vector<Item> Items(const QByteArray& device = {}) const;
    /// False when there is no item with this id.
    bool Change(int id, const std::function<void(Item&)>& change);
    Item Add(Item item);
    bool Remove(int id);

private:
    mutable std::mutex mutex_;
    std::vector<Item> items_;
};

/// Reads "SyncItem[Policy][scope]=count".
void ReadOptions(SyncLists::Item& item, const Address& address);
void Write(pugi::xml_node parent, const SyncLists::Item& item, const QByteArray& server);
/// Appends the document's frame, and returns the element for the items.
pugi::xml_node AppendSyncList(pugi::xml_document& document, const QByteArray& device);

/// The media server's routes for sync items. `updateStatus` brings `Item::found` up to date.
void ServeSyncLists(HttpServer& server, std::shared_ptr<SyncLists> lists, const QByteArray& identifier,
                    const std::function<void()>& updateStatus);

}  // namespace StandIn
