#include "DetailedItemDataSourceBase.h"

#include <Net/Http/TavuClient.h>
#include <Net/TavuException.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// An attribute of the item; empty when there is no item.
QString Say(const std::shared_ptr<TavuItem>& item, std::string_view attribute) {
    return item ? item->Get(attribute) : QString();
}

bool StandsBelowItsParent(const TavuItem& item) {
    return item.Type() == TavuItemType::SeasonDirectory || item.Type() == TavuItemType::AlbumDirectory;
}

}  // namespace

DetailedItemDataSourceBase::DetailedItemDataSourceBase(std::shared_ptr<TavuItem> item)
    : TavuItemDataSource(std::move(item)) {}

void DetailedItemDataSourceBase::SetItem(std::shared_ptr<TavuItem> item) {
    TavuItemDataSource::SetItem(std::move(item));
    if (itemProgress_) itemProgress_->SetItem(Item());
}

void DetailedItemDataSourceBase::OnPropertiesChanged() {
    if (itemProgress_) itemProgress_->OnPropertiesChanged();
    TavuItemDataSource::OnPropertiesChanged();
}

QString DetailedItemDataSourceBase::Title() const {
    if (!Item()) return {};
    if (Item()->IsEpisodeItem()) return Item()->Get("grandparentTitle");
    return StandsBelowItsParent(*Item()) ? Item()->Get("parentTitle") : Item()->GetTitle();
}

QString DetailedItemDataSourceBase::Subtitle() const { return {}; }
QString DetailedItemDataSourceBase::ItemSubtitle() const { return {}; }
QString DetailedItemDataSourceBase::Content() const { return Say(Item(), "summary"); }
QString DetailedItemDataSourceBase::OriginallyAvailableAt() const { return {}; }
QString DetailedItemDataSourceBase::SourceTitle() const { return Say(Item(), "sourceTitle"); }
QString DetailedItemDataSourceBase::Genre() const { return Item() ? Item()->GetFirstTag("Genre") : QString(); }
QString DetailedItemDataSourceBase::Recommender() const { return {}; }

QString DetailedItemDataSourceBase::Image() const { return {}; }
QString DetailedItemDataSourceBase::Art() const { return {}; }
QString DetailedItemDataSourceBase::CompositeImage() const { return {}; }

ItemProgressDataSource* DetailedItemDataSourceBase::ItemProgress() const {
    if (!itemProgress_ && Item() && Item()->IsMediaItem()) itemProgress_ = Async::Make<ItemProgressDataSource>(Item());
    return itemProgress_.get();
}

QString DetailedItemDataSourceBase::LibrarySectionIcon() const { return {}; }
bool DetailedItemDataSourceBase::CloudSyncVisibility() const {
    return Item() && Item()->Client() && Item()->Client()->IsMyTavu();
}
bool DetailedItemDataSourceBase::IsSmart() const { return Item() && Item()->Get<int>("smart") == 1; }

}  // namespace Tavu
