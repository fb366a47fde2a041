#include "AggregateDataSource.h"

#include <App/Model/Items/LibraryItems.h>
#include <Async/Together.h>
#include <Net/Devices/Descriptions.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Storage/SavedValues.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

AggregateDataSource::AggregateDataSource(TavuContainerSource source, QString address)
    : source_(source), address_(std::move(address)) {}

Async::Task<> AggregateDataSource::LoadStateAsync(NavigationParameter parameter, std::stop_token token) {
    co_await BindableBase::LoadStateAsync(std::move(parameter), token);
    co_await LoadAsync(token);
}

Async::Task<> AggregateDataSource::LoadAsync(std::stop_token token) {
    const auto turn = co_await loading_.Obtain(token);
    const Clients clients = GetClients();
    if (clients.empty()) {
        TavuTrace::Verbose("[{0}] - No clients to use", ClassName());
        co_return ClearItems();
    }
    QStringList addresses;
    for (const auto& client : clients) addresses << client->Address().toString();
    TavuTrace::Verbose("[{0}] - Using {1} client(s): {2}", ClassName(), clients.size(), addresses.join(','));

    std::vector<Async::Task<std::shared_ptr<TavuContainer>>> downloads;
    for (const auto& client : clients) downloads.push_back(DownloadAsync(client, token));
    co_await Async::All(downloads);

    std::vector<Item> items;
    for (const auto& download : downloads) {
        const auto& children = download.Get()->Children();
        const auto count = std::min(children.size(), std::size_t(ItemLimit().value_or(INT_MAX)));
        items.insert(items.end(), children.begin(), children.begin() + std::ptrdiff_t(count));
    }
    SmartRefresh(*items_, Sorted(Filter(std::move(items))),
                 MergeItems([this](const Item& item) { return CreateItem(item); }));
    isLoaded_ = true;
    emit stateChanged();
}

Async::Task<std::shared_ptr<TavuContainer>> AggregateDataSource::DownloadAsync(TavuClient::Pointer client,
                                                                               std::stop_token token) const {
    const QString address = address_.isEmpty() ? GetAddressForConnection(client->Connection()) : address_;
    if (const auto window = UsePaging())
        co_return co_await client->GetContainerAsync(address, window->start, window->count, token);
    co_return co_await client->GetContainerAsync(address, token);
}

AggregateDataSource::Clients AggregateDataSource::GetClients() const {
    const TavuServerManager& manager = *TavuServerManager::Current();
    TavuClient::Pointer client;
    if (source_ == TavuContainerSource::MyTavu) {
        if (!manager.MyTavuAccount().isRestricted) client = TavuClient::FromMyTavuAccessToken();
    } else if (const auto server = manager.PrimaryServer(); server && manager.CanUseServer(*server)) {
        client = TavuClient::FromDevice(server);
    } else {
        TavuTrace::Warning("[{0}] - Unusable primary server {1}", ClassName(), server ? server->ToString() : QString());
    }
    return client && ShouldUseConnection(client->Connection()) ? Clients{client} : Clients();
}

bool AggregateDataSource::ShouldUseConnection(const TavuConnection& connection) const {
    const bool isUsed = UseConnection(connection);
    TavuTrace::Verbose("[{0}] - {1} {2} connection to {3} with {4} in state {5}{6}", ClassName(),
                       isUsed ? "Using" : "Not using", ToDescription(connection.ownership), connection.address,
                       SavedValues::ToText(connection.Capabilities()), EnumName(connection.State()),
                       connection.IsTesting() ? ", testing" : "");
    return isUsed;
}

std::vector<AggregateDataSource::Item> AggregateDataSource::Sorted(std::vector<Item> items) const {
    const Order order = SortOrder();
    if (order.contract == SortContract::None) return items;

    struct Ranked {
        int connectivity;
        double number;
        QString text;
        std::size_t place;  ///< equal ones stay in their order
    };
    std::vector<Ranked> ranking;
    for (const Item& item : items)
        ranking.push_back({RateConnectivity(*item), order.isNumber ? item->Get<double>(order.attribute) : 0,
                           order.isNumber ? QString() : item->Get(order.attribute), ranking.size()});
    std::ranges::sort(ranking, [&](const Ranked& a, const Ranked& b) {
        if (a.connectivity != b.connectivity) return a.connectivity > b.connectivity;
        const bool isAscending = order.contract == SortContract::Ascending;
        if (a.number != b.number) return isAscending == (a.number < b.number);
        if (const int texts = a.text.localeAwareCompare(b.text)) return isAscending == (texts < 0);
        return a.place < b.place;
    });
    std::vector<Item> sorted;
    for (const Ranked& rank : ranking) sorted.push_back(std::move(items[rank.place]));
    return sorted;
}

void AggregateDataSource::ClearItems() {
    items_->Clear();
    isLoaded_ = false;
    emit stateChanged();
}

void AggregateDataSource::Follow(Async::Scope& scope) {
    const TavuServerManager* manager = TavuServerManager::Current();
    const auto react = [this, token = scope.Token()](const std::shared_ptr<TavuDevice>& device) {
        if (IsSource(*device)) OnConnectionChanged(*device, token);
    };
    connect(manager, &TavuServerManager::activeConnectionChanged, scope.Context(), react);
    connect(manager, &TavuServerManager::activeConnectionStateChanged, scope.Context(),
            [this, react](const auto& device, const auto& connection, ConnectionState previous, ConnectionState now) {
                if (IsSource(*device))
                    TavuTrace::Debug("[{0}] - OnConnectionStateChanged ({1} -> {2}): {3} in state {4}, {5}",
                                     ClassName(), EnumName(previous), EnumName(now), connection->address,
                                     EnumName(connection->State()),
                                     connection->IsActiveConnection() ? "active" : "inactive");
                react(device);
            });
    // What the next user may see is for the next load to find out.
    connect(manager, &TavuServerManager::myTavuAccountChanged, scope.Context(), [this] { isLoaded_ = false; });
}

bool AggregateDataSource::IsSource(const TavuDevice& device) const {
    return isLoaded_ && source_ == TavuContainerSource::MediaServer &&
           TavuServerManager::Current()->PrimaryServer().get() == &device;
}

void AggregateDataSource::OnConnectionChanged(const TavuDevice& device, std::stop_token token) {
    const auto connection = device.ActiveConnection();
    const QString address = connection ? connection->address.toString() : QString("nowhere");
    TavuTrace::Debug("[{0}] - OnRelevantConnectionChanged: {1} in state {2}", ClassName(), address,
                     EnumName(connection ? connection->State() : ConnectionState::Unavailable));
    if (device.IsAvailable()) {
        TavuTrace::Verbose("[{0}] - Adding items from connection {1}", ClassName(), address);
        static_cast<void>(TryRefreshStateAsync(token));
        return;
    }
    TavuTrace::Verbose("[{0}] - Removing items from connection {1}", ClassName(), address);
    const int count = items_->Count();
    items_->RemoveAll([&](const TavuItemDataSource& row) { return KeyOf(row.Item()).first == device.id; });
    if (items_->Count() != count) emit stateChanged();
}

}  // namespace Tavu
