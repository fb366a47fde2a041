#include "EpisodePageDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Model/Items/LibraryItems.h>

namespace Tavu {

VideoPreplayPageState EpisodePageDataSource::SaveState() const {
    VideoPreplayPageState state;
    VideoPreplayPageDataSource::SaveState(state);
    return state;
}

QString EpisodePageDataSource::ShowImage() const {
    return Item() ? ToTranscodedImageSource(*Item(), {"grandparentThumb"}).Key() : QString();
}

QString EpisodePageDataSource::EpisodeNumber() const {
    if (!Item() || !Item()->Has("parentIndex") || !Item()->Has("index")) return {};
    return tr("Season %1, Episode %2").arg(Item()->Get<int>("parentIndex")).arg(Item()->Get<int>("index"));
}

QString EpisodePageDataSource::OriginallyAvailableAt() const {
    return Item() ? ToFriendlyDate(Item()->OriginallyAvailable()) : QString();
}

QString EpisodePageDataSource::AudioAddress() const { return GetThemeAddress(Item(), "grandparentTheme"); }

QString EpisodePageDataSource::SyncItemTitle() const { return ShowTitle() + ' ' + ToEpisodeNumberString(*Item()); }

void EpisodePageDataSource::SetBreadcrumbs() {
    if (!Container()) return;
    const QString number = FormatEpisodeNumber(*Item());
    ShowTrail({NavigationItem::ForSectionOf(*Container()),
               NavigationItem(Item(), TitleOr(ShowTitle(), tr("Show")), Attribute("grandparentKey")),
               NavigationItem(Item(), tr("Season %1").arg(Item()->Get<int>("parentIndex")), Attribute("parentKey")),
               NavigationItem(TitleOr(Title(), TitleOr(number, tr("Episode"))))});
}

}  // namespace Tavu
