#include "DetailedItemDataSourceBase.h"

#include "FriendlyTexts.h"
#include "LibraryItems.h"

#include <App/Pictures/TranscodedImageSource.h>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

void DetailedItemDataSourceBase::OnPropertiesChanged() {
    if (itemProgress_) itemProgress_->SetItem(Item());
    TavuItemDataSource::OnPropertiesChanged();
}

QString DetailedItemDataSourceBase::Title() const {
    if (!Item()) return {};
    switch (Item()->Type()) {
        case TavuItemType::EpisodeItem: return Item()->Get("grandparentTitle");
        case TavuItemType::SeasonDirectory:
        case TavuItemType::AlbumDirectory: return Item()->Get("parentTitle");
        default: return Item()->GetTitle();
    }
}

QString DetailedItemDataSourceBase::Subtitle() const {
    if (!Item()) return {};
    switch (Item()->Type()) {
        case TavuItemType::MovieItem: return Item()->Get("year");
        case TavuItemType::EpisodeItem: return ToEpisodeNumberString(*Item());
        case TavuItemType::SeasonDirectory: return Item()->Get("title");
        case TavuItemType::AlbumDirectory: return GetTitleOrNumber(*Item());
        default: return {};
    }
}

QString DetailedItemDataSourceBase::ItemSubtitle() const {
    const auto* progress = ItemProgress();
    QStringList texts{OriginallyAvailableAt(), progress ? progress->Duration() : QString(), SourceTitle()};
    texts.removeAll(QString());
    return texts.join(" • ");
}

QString DetailedItemDataSourceBase::Content() const { return Attribute("summary"); }

QString DetailedItemDataSourceBase::OriginallyAvailableAt() const {
    return Item() ? ToFriendlyDate(Item()->OriginallyAvailable()) : QString();
}

QString DetailedItemDataSourceBase::SourceTitle() const { return Attribute("sourceTitle"); }

QString DetailedItemDataSourceBase::Genre() const { return Item() ? Item()->GetFirstTag("Genre") : QString(); }

QString DetailedItemDataSourceBase::Recommender() const {
    const QString name = Attribute("recommender");
    return name.isEmpty() ? name : tr("Recommended by %1").arg(name);
}

QString DetailedItemDataSourceBase::Image() const {
    if (!Item()) return {};
    if (Item()->IsEpisodeItem()) return Picture({"grandparentThumb", "thumb", "art", "banner"});
    return Picture(defaultImageAttributes);
}

QString DetailedItemDataSourceBase::Art() const {
    if (!Item()) return {};
    return Picture({Item()->IsEpisodeItem() ? "grandparentArt" : "art", "thumb", "art", "banner"});
}

QString DetailedItemDataSourceBase::CompositeImage() const { return Item() ? Picture({"composite"}) : QString(); }

QString DetailedItemDataSourceBase::Glyph() const { return Item() ? ToIconGlyph(Item()->Type()) : QString(); }

ItemProgressDataSource* DetailedItemDataSourceBase::ItemProgress() const {
    const bool isPlayed = Item() && (Item()->IsMediaItem() || Item()->Type() == TavuItemType::PlaylistDirectory);
    if (isPlayed && !itemProgress_) itemProgress_ = Async::Make<ItemProgressDataSource>(Item());
    return itemProgress_.get();
}

int DetailedItemDataSourceBase::UnwatchedCount() const {
    const auto type = Item() ? Item()->Type() : TavuItemType::None;
    if (type != TavuItemType::ShowDirectory && type != TavuItemType::SeasonDirectory) return 0;
    const int episodes = std::max(0, Item()->Get<int>("leafCount"));
    return episodes - std::clamp(Item()->Get<int>("viewedLeafCount"), 0, episodes);
}

bool DetailedItemDataSourceBase::IsSmart() const { return Item() && Item()->Get<int>("smart") == 1; }

QString DetailedItemDataSourceBase::Attribute(std::string_view name) const {
    return Item() ? Item()->Get(name) : QString();
}

QString DetailedItemDataSourceBase::Picture(ImageAttributes attributes) const {
    return ToTranscodedImageSource(*Item(), attributes).Key();
}

}  // namespace Tavu
