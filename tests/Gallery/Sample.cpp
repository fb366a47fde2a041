#include "Sample.h"

#include <App/Model/Lists/ItemRows.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>

using namespace Tavu;
using namespace TavuNet;

namespace {

std::shared_ptr<DetailedItemDataSourceBase> MakeTile(const std::shared_ptr<TavuItem>& item) {
    return Async::Make<DetailedItemDataSourceBase>(item);
}

}  // namespace

SampleRow::SampleRow(const std::shared_ptr<TavuItem>& hub) : TavuItemDataSource(hub) { OnPropertiesChanged(); }

QString SampleRow::Kind() const {
    const QString type = Item()->Get("type");
    return QStringList{"mixed", "episode", "album", "playlist"}.contains(type) ? type : "poster";
}

void SampleRow::OnPropertiesChanged() {
    TavuContainer::Items items;
    for (const TavuHubItem& entry : Item()->HubItems())
        if (entry.item) items.push_back(entry.item);
    SmartRefresh(*tiles_, items, MergeItems(MakeTile));
    if (Item()->Get("hubIdentifier") == "home.continue")
        for (const auto& tile : *tiles_)
            if (auto* progress = tile->ItemProgress()) progress->isFromResumableHub = true;
    TavuItemDataSource::OnPropertiesChanged();
}

Sample::Sample() {
    using enum MessageType;
    messages_->Append(Async::Make<Message>(Information, "Your server has a new version."));
    messages_->Append(Async::Make<Message>(Error, "\"Night Tram\" could not be downloaded."));
}

Async::Task<> Sample::RefreshStateAsync(std::stop_token token) {
    const auto client = TavuClient::FromPrimaryServer();
    auto hubs = (co_await client->GetContainerAsync("/hubs?count=40", token))->Children();
    const auto shows = co_await client->GetContainerAsync("/hubs/sections/2?count=40", token);
    hubs.push_back(shows->Children().back());
    SmartRefresh(*rows_, hubs, MergeItems([](const auto& hub) { return Async::Make<SampleRow>(hub); }));

    const auto films = co_await client->GetContainerAsync("/library/sections/1/all", token);
    SmartRefresh(*films_, films->Children(), MergeItems(MakeTile));
}
