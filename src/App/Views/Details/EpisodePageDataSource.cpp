#include "EpisodePageDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Model/Items/LibraryItems.h>
#include <App/Pictures/TranscodedImageSource.h>

namespace Tavu {

VideoPreplayPageState EpisodePageDataSource::SaveState() const {
    VideoPreplayPageState state;
    VideoPreplayPageDataSource::SaveState(state);
    return state;
}

QString EpisodePageDataSource::EpisodeNumber() const {
    if (!Item() || !Item()->Has("parentIndex") || !Item()->Has("index")) return {};
    return tr("Season %1, Episode %2").arg(Item()->Get<int>("parentIndex")).arg(Item()->Get<int>("index"));
}

QString EpisodePageDataSource::OriginallyAvailableAt() const {
    return Item() ? ToFriendlyDate(Item()->OriginallyAvailable()) : QString();
}

QString EpisodePageDataSource::SeasonImage() const {
    return Item() ? ToTranscodedImageSource(*Item(), {"grandparentThumb"}).Key() : QString();
}

QString EpisodePageDataSource::AudioAddress() const { return GetThemeAddress(Item(), "grandparentTheme"); }

void EpisodePageDataSource::SetBreadcrumbs() {
    if (!Container()) return;
    const auto orElse = [](const QString& title, const QString& other) {
        return title.trimmed().isEmpty() ? other : title;
    };
    const QString number =
        Item()->Get<int>("index") > 0 ? tr("Episode %1").arg(Item()->Get<int>("index")) : tr("Episode");
    ShowTrail({NavigationItem::ForSectionOf(*Container()),
               NavigationItem(Item(), orElse(ShowTitle(), tr("Show")), Attribute("grandparentKey")),
               NavigationItem(Item(), tr("Season %1").arg(Item()->Get<int>("parentIndex")), Attribute("parentKey")),
               NavigationItem(orElse(Title(), number))});
}

}  // namespace Tavu
