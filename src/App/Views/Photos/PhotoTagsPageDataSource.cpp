#include "PhotoTagsPageDataSource.h"

#include <App/Model/Lists/ItemRows.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/PlayQueues/PlayQueueManager.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Http/Paths.h>

#include <QLocale>

namespace Tavu {

using namespace TavuNet;

QString PhotoTagGroupDataSource::Count() const { return QLocale().toString(Item()->Get<int>("totalSize")); }

QString PhotoTagGroupDataSource::Glyph() const {
    const QString kind = Item()->Get("hubIdentifier");
    const bool isTime = kind.startsWith(u"photo.same.day") || kind.startsWith(u"photo.same.month");
    return isTime ? QStringLiteral("clock") : QStringLiteral("tag");
}

QString PhotoTagGroupDataSource::Image() const {
    QString path = Item()->Get("thumb");
    if (path.isEmpty() && !Item()->Thumbs().empty()) path = Item()->Thumbs().front().Get("key");
    const auto client = TavuClient::FromItem(*Item());
    return client ? ToTranscodedImageSource(*client, Item()->MakeFullPath(path)).Key() : QString();
}

Async::Task<> PhotoTagsPageDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    item_ = GetItem(parameter);
    queue_ = PlayQueueManager::Get()->GetPlayQueue(MediaType::Photo);
    const QString address = QStringLiteral("/hubs/metadata/%1/related?excludeFields=summary&hubCount=8");
    container_ = co_await TavuClient::FromItem(*item_)->GetContainerAsync(address.arg(item_->Get("ratingKey")), token);
    SmartRefresh(*tagGroups_, container_->Children(),
                 MergeItems([](const auto& hub) { return Async::Make<PhotoTagGroupDataSource>(hub); }));
    SetBreadcrumbs();
}

void PhotoTagsPageDataSource::SetBreadcrumbs() {
    if (!container_) return;
    const QString title = item_->GetTitle();
    ShowTrail({NavigationItem::ForSectionOf(*container_),
               queue_ ? NavigationItem(title, queue_) : NavigationItem(title, item_),
               NavigationItem(Resources::GetString("PhotoTagsPage_Breadcrumb_RelatedPhotos"))});
}

}  // namespace Tavu
