#include "SyncLists.h"

#include <algorithm>
#include <atomic>

namespace StandIn {

std::vector<SyncLists::Item> SyncLists::Items(const QByteArray& device) const {
    std::scoped_lock lock(mutex_);
    auto items = items_;
    std::erase_if(items, [&](const Item& item) { return !device.isEmpty() && item.device != device; });
    return items;
}

bool SyncLists::Change(int id, const std::function<void(Item&)>& change) {
    std::scoped_lock lock(mutex_);
    const auto item = std::ranges::find(items_, id, &Item::id);
    if (item != items_.end()) change(*item);
    return item != items_.end();
}

SyncLists::Item SyncLists::Add(Item item) {
    static std::atomic<int> lastId = 100;  // ids are unique, since one account service lists the items of many servers
    item.id = ++lastId;
    std::scoped_lock lock(mutex_);
    return items_.emplace_back(std::move(item));
}

bool SyncLists::Remove(int id) {
    std::scoped_lock lock(mutex_);
    return std::erase_if(items_, [id](const Item& item) { return item.id == id; }) > 0;
}

void ReadOptions(SyncLists::Item& item, const Address& address) {
    const QByteArray begin = "SyncItem[";
    for (const auto& [name, value] : address.query)
        if (name.startsWith(begin)) item.options[name.mid(begin.size()).chopped(1).replace("][", "/")] = value;
}

void Write(pugi::xml_node parent, const SyncLists::Item& item, const QByteArray& server) {
    pugi::xml_node element = parent.append_child("SyncItem");
    Add(element, {{"id", Number(item.id)}, {"version", Number(item.version)}});
    for (const char* name : {"rootTitle", "title", "metadataType"}) Add(element, {{name, item.Option(name)}});
    Add(element.append_child("Server"), {{"machineIdentifier", server}});
    pugi::xml_node status = element.append_child("Status");
    for (const auto& [name, value] : item.status) Add(status, {{name.constData(), value}});
    for (const auto& [name, value] : item.found)
        if (!item.status.contains(name)) Add(status, {{name.constData(), value}});
    for (const char* part : {"MediaSettings", "Policy", "Location"}) {
        pugi::xml_node child = element.append_child(part);
        const QByteArray begin = QByteArray(part) + '/';
        for (const auto& [name, value] : item.options)
            if (name.startsWith(begin)) Add(child, {{name.constData() + begin.size(), value}});
    }
}

pugi::xml_node AppendSyncList(pugi::xml_document& document, const QByteArray& device) {
    pugi::xml_node root = document.append_child("SyncList");
    Add(root.append_child("Device"), {{"clientIdentifier", device}});
    return root.append_child("SyncItems");
}

void ServeSyncLists(HttpServer& server, std::shared_ptr<SyncLists> lists, const QByteArray& identifier,
                    const std::function<void()>& updateStatus) {
    server.On("GET /sync/*/status", [=](const HttpRequest& request) {
        updateStatus();
        pugi::xml_document document;
        pugi::xml_node items = AppendSyncList(document, request.wildcards[0]);
        for (const auto& item : lists->Items(request.wildcards[0])) Write(items, item, identifier);
        return Answer(document);
    });
    server.On("GET /sync/items/*/status", [=](const HttpRequest& request) {
        updateStatus();
        pugi::xml_document document;
        lists->Change(request.wildcards[0].toInt(), [&](const auto& item) { Write(document, item, identifier); });
        return document.first_child() ? Answer(document) : HttpAnswer{.status = 404};
    });
    for (const char* order : {"PUT /sync/refreshSynclists", "PUT /sync/uploadStatus"})
        server.On(order, [=](const HttpRequest&) {
            updateStatus();
            return HttpAnswer();
        });
}

}  // namespace StandIn
