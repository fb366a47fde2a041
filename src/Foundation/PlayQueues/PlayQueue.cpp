#include "PlayQueue.h"

#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Library/ItemDetails.h>
#include <Net/Model/ItemQueries.h>

namespace Tavu {

using namespace TavuNet;

PlayQueue::PlayQueue(Container container, MediaType type, Origin origin)
    : container_(std::move(container)), type_(type), origin_(std::move(origin)) {
    // The query belongs to the request, not to the queue.
    if (PathParser(container_->address).IsPlayQueuePath()) container_->address = StripQueryString(container_->address);
}

std::optional<int> PlayQueue::Id() const {
    return IsPlaylist() ? origin_.sourcePlaylist->MetadataId() : container_->Get<std::optional<int>>("playQueueID");
}

QString PlayQueue::ServerId() const {
    return container_->Client() ? TavuClient::FromItem(*container_)->DeviceId() : QString();
}

bool PlayQueue::IsSameAs(const PlayQueue& other) const {
    return Id() && Id() == other.Id() && IsPlaylist() == other.IsPlaylist() && ServerId() == other.ServerId();
}

void PlayQueue::SetSelectedItemId(std::optional<int> playQueueItemId) {
    if (!playQueueItemId) return void(container_->Delete("playQueueSelectedItemID"));
    const auto isIt = [&](const Item& item) { return item->PlayQueueItemId() == playQueueItemId; };
    if (std::ranges::any_of(container_->Children(), isIt)) container_->Set("playQueueSelectedItemID", *playQueueItemId);
}

PlayQueue::Item PlayQueue::SelectedItem() const {
    const auto& items = container_->Children();
    if (const auto selected = SelectedItemId())
        for (const Item& item : items)
            if (item->PlayQueueItemId() == selected) return item;
    return items.empty() ? nullptr : items.front();
}

PlayQueue::Item PlayQueue::GetItem(const ItemKey& key) const {
    const auto& items = container_->Children();
    const auto found = std::ranges::find(items, key, [](const Item& item) { return KeyOf(*item); });
    return found == items.end() ? nullptr : *found;
}

int PlayQueue::GetIndexOfItem(const TavuItem& item) const {
    const auto& items = container_->Children();
    for (const char* name : {"playQueueItemID", "ratingKey"}) {
        const auto key = item.Find(name);
        if (!key) continue;
        const auto found = std::ranges::find(items, key, [&](const Item& other) { return other->Find(name); });
        if (found != items.end()) return static_cast<int>(found - items.begin());
    }
    return -1;
}

std::optional<int> PlayQueue::GetChosenMediaIndex(const TavuItem& item) const {
    return origin_.choice && origin_.choice->item == KeyOf(item) ? origin_.choice->mediaIndex : std::nullopt;
}

std::chrono::milliseconds PlayQueue::TakeStartPosition(const TavuItem& item) {
    auto& choice = origin_.choice;
    if (choice && choice->item == KeyOf(item) && std::exchange(choice->startsOver, false)) return {};
    return GetActualViewOffset(item).value_or(std::chrono::milliseconds());
}

int PlayQueue::ItemCount() const {
    if (const auto count = container_->Get<std::optional<int>>("playQueueTotalCount")) return *count;
    return IsWhole() ? static_cast<int>(container_->Children().size()) : 0;
}

Async::Task<std::shared_ptr<PlayQueue>> LoadPlaylistAsync(PlayQueue::Item playlist, std::stop_token token) {
    const auto type = ToMediaType(playlist->GetEnum<PlaylistType>("playlistType"));
    const auto items = co_await GetDocumentOfAsync(playlist, playlist->Address(), token);
    co_return std::make_shared<PlayQueue>(items, type, PlayQueue::Origin{.sourcePlaylist = playlist});
}

}  // namespace Tavu
