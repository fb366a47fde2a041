#include "ShowPageDataSource.h"

#include <App/Model/Lists/ItemRows.h>

namespace Tavu {

using namespace TavuNet;

namespace {

void ChangeCount(TavuItem& item, const char* name, int change) {
    const int most =
        std::string_view(name) == "leafCount" ? std::numeric_limits<int>::max() : item.Get<int>("leafCount");
    item.Set(name, std::clamp(item.Get<int>(name) + change, 0, std::max(0, most)));
}

}  // namespace

void ShowPageDataSource::SetBreadcrumbs() {
    if (!Container()) return;
    ShowTrail({NavigationItem::ForSectionOf(*Container()),
               NavigationItem(Title().trimmed().isEmpty() ? tr("Show") : Title())});
}

std::shared_ptr<ChildDataSource> ShowPageDataSource::GetMatchingSeason(const TavuItem& episode) const {
    const QString key = episode.Get("parentRatingKey");
    const auto season = std::ranges::find_if(
        Items(), [&](const auto& row) { return !key.isEmpty() && row->Item()->Get("ratingKey") == key; });
    return season == Items().end() ? nullptr : *season;
}

void ShowPageDataSource::CountWatched(ChildDataSource& season, int change) {
    ChangeCount(*season.Item(), "viewedLeafCount", change);
    ChangeCount(*Item(), "viewedLeafCount", change);
    season.OnPropertiesChanged();
    OnPropertiesChanged();
}

/// Who watches an episode again changes nothing here.
void ShowPageDataSource::OnItemWatched(const EventManager::Item& item, int viewCount) {
    RichMediaPageDataSource::OnItemWatched(item, viewCount);
    const auto season = GetMatchingSeason(*item);
    if (!season) return;
    if (viewCount == 1) CountWatched(*season, 1);
    if (viewCount == 0 && item->ViewCount() > 0) CountWatched(*season, -1);
}

void ShowPageDataSource::OnItemDeleted(const EventManager::Item& item) {
    RichMediaPageDataSource::OnItemDeleted(item);
    const auto season = GetMatchingSeason(*item);
    if (!season) return;
    if (item->ViewCount() > 0) CountWatched(*season, -1);
    ChangeCount(*season->Item(), "leafCount", -1);
    ChangeCount(*Item(), "leafCount", -1);
    if (season->Item()->Get<int>("leafCount") > 0) season->OnPropertiesChanged();
    else TryRemoveItem(Items(), *season->Item());
    OnPropertiesChanged();
}

}  // namespace Tavu
