#include "PhotoTagsPage.h"

#include <App/Pages/PlayCommands/PlayMedia.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

MetricsRecord PhotoTagsPage::GetMetricsPageProperties() const {
    return {{"page", "relatedPhotos"}, {"type", ToMetricsType(MetadataType::Photo)}};
}

void PhotoTagsPage::Open(PhotoTagGroupDataSource* group) {
    SetSelectedItem(group);
    LogExceptionIfFaulted(OpenAsync(group->Item()));
}

Async::Task<> PhotoTagsPage::OpenAsync(std::shared_ptr<TavuItem> group) {
    const PlayRequest press(*this, {.selectedItem = group});
    if (!press) co_return;
    const ProgressBarScope busy(this);
    try {
        // One photo is enough: the group may have many, and the server makes the queue from the group's address.
        const auto photos =
            co_await TavuClient::FromItem(*group)->GetContainerAsync(group->Address(), 0, 1, press.Token());
        const auto first = photos->Children().empty() ? nullptr : photos->Children().front();
        co_await PlayNewPlayQueueAsync(*this, {.container = photos,
                                               .selectedItem = first,
                                               .origin = "tagset",
                                               .queueType = MediaType::Photo,
                                               .end = press.Token()});
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Trace().Failed("while loading related tags PQ");
    }
}

}  // namespace Tavu
