#include "TavuHubDataSource.h"

#include <App/Model/Lists/ItemRows.h>
#include <Net/Model/ItemTypes.h>

#include <ranges>

namespace Tavu {

using TavuNet::TavuHubItem, TavuNet::TavuHubItemType, TavuNet::TavuItem;

namespace {

using EntryKey = std::pair<int, ItemKey>;
using HubKey = std::pair<ItemKey, QString>;

/// Pages make all rows at once, so there is a limit. Even a large server has only a few for each of its libraries.
constexpr int mostHubs = 250;

HubKey KeyOfHub(const std::shared_ptr<TavuItem>& hub) { return {KeyOf(hub), hub->Get("hubIdentifier")}; }

/// Whose tile an item takes over. After an episode was watched, its row has the next one of the show instead.
ItemKey PlaceOf(const TavuItem& item, bool isNextOfShow) {
    const QString show = isNextOfShow && item.IsEpisodeItem() ? item.Get("grandparentKey") : QString();
    return show.isEmpty() ? KeyOf(item) : ItemKey(KeyOf(item).first, show);
}

/// The entries that have an item to show.
std::vector<TavuHubItem> EntriesOf(const TavuItem& hub) {
    std::vector<TavuHubItem> entries;
    std::ranges::copy_if(hub.HubItems(), std::back_inserter(entries),
                         [](const TavuHubItem& entry) { return entry.item != nullptr; });
    return entries;
}

}  // namespace

HubDetailedItemDataSource::HubDetailedItemDataSource(const TavuHubItem& entry, const TavuHubDataSource& row)
    : DetailedItemDataSourceBase(entry.item), type_(entry.itemType), hubIdentifier_(row.HubIdentifier()) {
    if (row.IsWatchedStateDependentHub() && ItemProgress()) ItemProgress()->isFromResumableHub = true;
}

void HubDetailedItemDataSource::SetHubItem(const TavuHubItem& entry) {
    type_ = entry.itemType;
    SetItem(entry.item);
}

TavuHubDataSource::TavuHubDataSource(std::shared_ptr<TavuItem> hub) {
    connect(items_.get(), &ListModel::countChanged, this, &TavuHubDataSource::hasItemsChanged);
    SetParent(std::move(hub));
}

void TavuHubDataSource::SetParent(std::shared_ptr<TavuItem> hub) {
    parent_ = std::move(hub);
    const auto key = [isNextOfShow = IsWatchedStateDependentHub()](TavuHubItemType type, const TavuItem& item) {
        return EntryKey(int(type), PlaceOf(item, isNextOfShow));
    };
    SmartRefresh(
        *items_, EntriesOf(*parent_),
        Merge{
            .key = [key](const TavuHubItem& entry) { return key(entry.itemType, *entry.item); },
            .rowKey = [key](const auto& tile) { return key(tile.Type(), *tile.Item()); },
            .make = [this](const TavuHubItem& entry) { return Async::Make<HubDetailedItemDataSource>(entry, *this); },
            .update = [](auto& tile, const TavuHubItem& entry) { tile.SetHubItem(entry); },
        });
}

TavuHubDataSource::Look TavuHubDataSource::GetLook() const {
    if (!HasItems()) return Look::None;
    const QString type = parent_->Get("type");
    switch (Tiles()[0]->Type()) {
        case TavuHubItemType::Hub:
        case TavuHubItemType::Directory: {
            const bool isMusic = type == "artist" || type == "album" || type == "track";
            return isMusic ? Look::Music : Look::Directory;
        }
        case TavuHubItemType::Video:
            if (type == "clip") return Look::HomeVideo;
            if (type == "photo") return Look::Photo;
            return IsContinueWatching() ? Look::ContinueWatching : Look::Video;
        case TavuHubItemType::Photo: return Look::Photo;
        case TavuHubItemType::Playlist: return Look::Playlist;
        case TavuHubItemType::Track: return Look::Music;
    }
    return Look::None;
}

void SmartRefresh(TavuHubs& rows, const TavuNet::TavuContainer& container) {
    SmartRefresh(rows, container.Children() | std::views::take(mostHubs),
                 Merge{
                     .key = KeyOfHub,
                     .rowKey = [](const TavuHubDataSource& row) { return KeyOfHub(row.Parent()); },
                     .make = [](const auto& hub) { return Async::Make<TavuHubDataSource>(hub); },
                     .update = [](TavuHubDataSource& row, const auto& hub) { row.SetParent(hub); },
                 });
}

std::vector<ListModel*> TileLists(const TavuHubs& rows) {
    std::vector<ListModel*> lists;
    for (const auto& row : rows) lists.push_back(row->ItemList());
    return lists;
}

}  // namespace Tavu
