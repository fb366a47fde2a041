#include "JumpList.h"

#include "MediaFiltersDataSource.h"

#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Sync/SyncedItems.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>

#include <algorithm>
#include <ranges>

namespace Tavu {

using namespace TavuNet;

namespace {

bool IsInOrderOfTitles(const TavuItem& section, const MediaFiltersDataSource& filters, const ViewType& viewType) {
    if (section.Type() == TavuItemType::PhotoSection || viewType.viewType != LibraryViewType::All) return false;
    const auto field = filters.SortField();
    if (viewType.metadataType == MetadataType::Album || viewType.metadataType == MetadataType::Track)
        return field && field->Key() == "titleSort" && field->IsAscending();
    return !field || field->IsDefaultWithDefaultOrientation();
}

Async::Task<JumpList> ToJumpListAsync(Async::Task<std::shared_ptr<TavuContainer>> letters, QString address) {
    try {
        co_return JumpList::FromContainer(*co_await letters);
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Log("JumpList").Failed("getting firstCharacter for library section {0}", address);
    }
    co_return JumpList();
}

}  // namespace

JumpList JumpList::FromContainer(const TavuNet::TavuContainer& letters) {
    JumpList list;
    for (const auto& letter : letters.Children())
        list.letters.push_back({letter->GetTitle(), std::max(0, letter->Get<int>("size"))});
    return list;
}

QStringList JumpList::Letters() const {
    QStringList names;
    for (const JumpListMapItem& item : letters) names << item.letter;
    return names;
}

bool JumpList::IsWorthwhile(const TavuItem& section, qreal windowWidth) const {
    const bool isWide = windowWidth >= 1440;
    const int fewest = IsHomeVideoSection(section) ? (isWide ? 30 : 15) : (isWide ? 75 : 50);
    constexpr std::size_t mostLetters = 500;  // without alphabetical order, almost every item has another letter
    return Total() >= fewest && letters.size() <= mostLetters;
}

int JumpList::Total() const {
    int total = 0;
    for (const JumpListMapItem& letter : letters) total += letter.size;
    return total;
}

int JumpList::GetRowByLetter(const QString& letter) const {
    const auto found = std::ranges::find_if(letters, [&](const JumpListMapItem& item) {
        return item.size > 0 && item.letter.compare(letter, Qt::CaseInsensitive) == 0;
    });
    return GetRowOfPlace(int(found - letters.begin()));
}

int JumpList::GetRowOfPlace(int place) const {
    if (place < 0 || place >= std::ssize(letters) || letters[std::size_t(place)].size == 0) return -1;
    int row = 0;
    for (const JumpListMapItem& item : letters | std::views::take(place)) row += item.size;
    return row;
}

int JumpList::GetPlace(int row) const {
    for (int place = 0; const JumpListMapItem& item : letters) {
        if (row < item.size) return place;
        row -= item.size;
        ++place;
    }
    return -1;
}

void JumpList::RemoveRow(int row) {
    for (JumpListMapItem& letter : letters) {
        if (row < letter.size) {
            --letter.size;
            return;
        }
        row -= letter.size;
    }
}

Async::Task<JumpList> LoadJumpListAsync(std::shared_ptr<TavuItem> section, const MediaFiltersDataSource& filters,
                                        const ViewType& viewType, std::stop_token token) {
    if (!IsInOrderOfTitles(*section, filters, viewType))
        return []() -> Async::Task<JumpList> { co_return JumpList(); }();
    const auto client = TavuClient::FromItem(*section);
    const QString name = "firstCharacter";
    const QString path = CombinePaths(section->Address(), name);
    if (filters.IsSyncFilterEnabled()) {
        const QString copy = OriginalServerPathToServerPath(section->ServerId(), path);
        return ToJumpListAsync(GetSyncedContainerAsync(copy), copy);
    }
    const QString address = client->IsSecondaryServer()
                                ? path
                                : filters.GetLibraryItemAddress(viewType.viewType, viewType.metadataType, name);
    return ToJumpListAsync(client->GetContainerAsync(address, std::move(token)), address);
}

}  // namespace Tavu
