#include "Listing.h"

#include <unordered_set>

namespace Tavu {

namespace {

/// A client for the same server with its present connection, which may have changed while the user scrolled, or since
/// the last start.
TavuNet::TavuClient::Pointer Reach(const TavuNet::TavuClient::Pointer& client) {
    if (client->DeviceId().isEmpty()) return client;
    const auto now = TavuNet::TavuClient::FromServer(client->DeviceId(), client->Timeout());
    return now ? now : client;
}

}  // namespace

IncrementalLoadingContainer::IncrementalLoadingContainer(TavuNet::TavuClient::Pointer client, QString address,
                                                         int start)
    : Listing(!client || address.isEmpty()), client_(std::move(client)), address_(std::move(address)), start_(start) {}

Async::Task<Listing::Container> IncrementalLoadingContainer::ReadAsync(int count, std::stop_token token) {
    const Container window = co_await Reach(client_)->GetContainerAsync(address_, start_, count, token);
    const int size = int(window->Children().size());
    start_ += size;
    // A server that does not support windows sends everything at once, whatever was asked for, and mostly no total.
    // Others send smaller windows than they were asked for.
    const auto total = window->Get<std::optional<int>>("totalSize");
    isComplete_ = !total || size == 0 || start_ >= *total;
    co_return window;
}

IntersectingContainer::IntersectingContainer(TavuNet::TavuClient::Pointer client, Addresses addresses)
    : Listing(!client || addresses.empty()), client_(std::move(client)), addresses_(std::move(addresses)) {}

Async::Task<Listing::Container> IntersectingContainer::ReadAsync(int, std::stop_token token) {
    using Items = TavuNet::TavuContainer::Items;
    using Equality = TavuNet::TavuItemEqualityComparer;

    Container first;
    Items common;
    for (const QStringList& group : addresses_) {
        std::unordered_set<Items::value_type, Equality, Equality> listed;
        Items inOrder;
        for (const QString& address : group) {
            const Container container = co_await Reach(client_)->GetContainerAsync(address, token);
            for (const auto& item : container->Children())
                if (listed.insert(item).second) inOrder.push_back(item);
            if (!first) first = container;
        }
        if (&group == &addresses_.front()) common = std::move(inOrder);
        else std::erase_if(common, [&](const auto& item) { return !listed.contains(item); });
    }
    isComplete_ = true;
    co_return first ? std::make_shared<TavuNet::TavuContainer>(*first, std::move(common)) : nullptr;
}

IncrementalLoadingPagedContainer::IncrementalLoadingPagedContainer(TavuNet::TavuClient::Pointer client,
                                                                   Container firstPage)
    : Listing(!firstPage), client_(std::move(client)), firstPage_(std::move(firstPage)) {}

Async::Task<Listing::Container> IncrementalLoadingPagedContainer::ReadAsync(int, std::stop_token token) {
    Container page = std::exchange(firstPage_, nullptr);
    if (!page) page = co_await Reach(client_)->GetContainerAsync(nextPageAddress_, token);

    nextPageAddress_.clear();
    TavuNet::TavuContainer::Items items;
    for (const auto& item : page->Children()) {
        if (item->GetBoolean("settings")) continue;
        if (item->IsPaged()) nextPageAddress_ = item->Address();
        else items.push_back(item);
    }
    isComplete_ = items.empty() || nextPageAddress_.isEmpty() || !client_;
    co_return std::make_shared<TavuNet::TavuContainer>(*page, std::move(items));
}

}  // namespace Tavu
