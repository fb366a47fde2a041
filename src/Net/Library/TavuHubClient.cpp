#include "TavuHubClient.h"

#include <Net/Model/SavedItems.h>

namespace TavuNet {

namespace {

QString HubQuery(bool onlyTransient, bool includeTrailers) {
    const auto flag = [](bool value) { return QString(value ? '1' : '0'); };
    return QueryStringBuilder{{"count", "40"},
                              {"includeEmpty", "0"},
                              {"includeTrailers", flag(includeTrailers)},
                              {"onlyTransient", flag(onlyTransient)}}
        .ToString();
}

/// Makes the address of each hub the base for the addresses of its entries.
void SetAddresses(const TavuContainer& hubs) {
    for (const auto& hub : hubs.Children()) {
        const QString key = hub->Get("hubKey");
        if (key.isEmpty()) continue;
        for (const auto& entry : hub->HubItems())
            if (entry.item) entry.item->containerAddress = key;
    }
}

Async::Task<std::shared_ptr<TavuContainer>> DownloadHubsAsync(TavuClient::Pointer client, QString address,
                                                              std::stop_token token) {
    const auto container = co_await client->GetContainerAsync(address, token);
    SetAddresses(*container);
    co_return container;
}

}  // namespace

QString TavuHubClient::GetHomeRequestUrl(bool onlyTransient) { return "/hubs" + HubQuery(onlyTransient, false); }

QString TavuHubClient::GetSectionRequestUrl(const QString& sectionId) {
    return "/hubs/sections/" + EscapeDataString(sectionId) + HubQuery(false, true);
}

Async::Task<std::shared_ptr<TavuContainer>> TavuHubClient::DownloadHomeAsync(TavuClient::Pointer client,
                                                                             bool onlyTransient,
                                                                             std::stop_token token) {
    return DownloadHubsAsync(std::move(client), GetHomeRequestUrl(onlyTransient), std::move(token));
}

Async::Task<std::shared_ptr<TavuContainer>> TavuHubClient::DownloadSectionAsync(TavuClient::Pointer client,
                                                                                QString sectionId,
                                                                                std::stop_token token) {
    return DownloadHubsAsync(std::move(client), GetSectionRequestUrl(sectionId), std::move(token));
}

std::shared_ptr<TavuContainer> TavuHubClient::Restore(const TavuContainerState& state) {
    const auto container = ToContainer(state);
    if (container) SetAddresses(*container);
    return container;
}

}  // namespace TavuNet
