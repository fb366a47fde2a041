#include "RemoteControlClient.h"

#include <Net/Devices/Addresses.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TransientToken.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/Invariant.h>

namespace TavuNet {

namespace {

constexpr auto playQueueWindow = "200";

/// The connection on which another device reaches the same server, if there is one.
TavuClient ChooseServerConnection(const TavuClient& client) {
    const auto device = client.Connection().Device();
    if (!device) return client;
    std::shared_ptr<TavuConnection> choice;
    for (const auto& connection : device->Connections())
        if (connection->State() == ConnectionState::Available &&
            device->CompareConnections("RemoteControlClient.ChooseServerConnection", connection, choice, true,
                                       TavuDevice::Loopback::Last) < 0)
            choice = connection;
    return choice ? TavuClient(choice) : client;
}

/// The address of an item that contains its own host, such as those of the account service.
QUrl ParseOwnAddress(const TavuAddressableObject& object) {
    const QUrl address = ParseAddress(object.GetAddress());
    if (!address.isEmpty()) return address;
    const char* kind = dynamic_cast<const TavuItem*>(&object) ? "TavuItem" : "TavuContainer";
    throw TavuException(QStringLiteral("Invalid %1 address: %2").arg(kind, object.GetAddress()));
}

/// Adds the address of the server that has `object`, and a token with which the player may fetch it. `client` is this
/// device's own connection to that server.
Async::Task<QueryStringBuilder> SetServerParametersAsync(QueryStringBuilder parameters, TavuClient client,
                                                         std::shared_ptr<const TavuAddressableObject> object) {
    if (client.Address().host() == "127.0.0.1") client = ChooseServerConnection(client);
    const auto server = client.Server();
    const auto* item = dynamic_cast<const TavuItem*>(object.get());
    const bool isElsewhere = !server && (!item || item->IsFromKnownServer());
    const QUrl address = isElsewhere ? ParseOwnAddress(*object) : client.Address();
    QString host = address.host();
    if (server && server->IsSelf()) host = GetPublicAddresses().value(0, host);

    if (server) parameters.Set("machineIdentifier", server->id);
    else if (isElsewhere) parameters.Set("machineIdentifier", "node");
    parameters.Set("protocol", address.scheme());
    parameters.Set("port", QString::number(address.port(IsHttpsScheme(address) ? 443 : 80)));
    parameters.Set("address", host);
    // The player gets a transient token instead of our own, and only for the host that issued it.
    if (address.host() == client.Address().host() && !client.Connection().accessToken.IsEmpty() &&
        !(server && server->IsSecondary()))
        parameters.Set("token", co_await CreateTransientTokenAsync(client));
    co_return parameters;
}

/// Players without support for play queues get a part of the queue as a simple list.
QString WithPlayQueueWindow(const QString& address, const TavuPlayer& player, const TavuItem* item) {
    QueryStringBuilder window{{"own", "1"}, {"owner", player.id}, {"window", playQueueWindow}};
    if (const auto id = item ? item->PlayQueueItemId() : std::nullopt) window.Set("center", QString::number(*id));
    return ToFullUrl(address, window);
}

}  // namespace

Async::Task<QueryStringBuilder> RemoteControlClient::DescribeMediaAsync(Container container, Item item,
                                                                        std::shared_ptr<TavuMedia> media, Time offset) {
    Invariant::Assert(!media || media->Parent() == item, "a version of the item");
    const bool hasContainer = container && !container->Children().empty();
    if (!hasContainer && !item) throw std::invalid_argument("Invalid container or item parameter");

    QString address = hasContainer && !container->isSynthetic ? container->address : QString();
    if (address.isEmpty()) address = (item ? item : container->Children().front())->containerAddress;
    if (hasContainer && player_ && !player_->playerCapabilities.testFlag(PlayerProtocolCapability::PlayQueues) &&
        PathParser(address).IsPlayQueuePath())
        address = WithPlayQueueWindow(address, *player_, item.get());
    const auto isIt = [&](const Item& child) { return child->Address() == item->Address(); };
    Invariant::Assert(!item || !container || std::ranges::any_of(container->Children(), isIt),
                      "an item of the container");

    QueryStringBuilder parameters;
    if (item) parameters.Set("key", ToRelativeUri(item->Get("key")));
    if (item && media) parameters.Set("mediaIndex", QString::number(GetMediaIndex(*media)));
    if (!address.isEmpty()) parameters.Set("containerKey", ToRelativeUri(address));
    if (const auto begin = std::chrono::duration_cast<std::chrono::milliseconds>(offset); begin.count())
        parameters.Set("offset", QString::number(begin.count()));

    std::shared_ptr<const TavuAddressableObject> object = item;
    if (!object) object = container;
    const auto client = hasContainer ? TavuClient::FromItem(*container) : TavuClient::FromItem(*item);
    co_return co_await SetServerParametersAsync(parameters, *client, object);
}

Async::Task<> RemoteControlClient::PlayMediaAsync(QueryStringBuilder media, qint64 commandId, std::stop_token token) {
    const auto response =
        co_await PerformRequestAsync("playback/playMedia", media, commandId, mediaType_, LongestStart, token);
    co_await response->ThrowIfUnsuccessfulAsync();
}

Async::Task<> RemoteControlClient::PlayMediaAsync(Container container, Item item, qint64 commandId) {
    co_await PlayMediaAsync(co_await DescribeMediaAsync(container, item, nullptr, {}), commandId, {});
}

Async::Task<qint64> RemoteControlClient::MirrorDetailsAsync(Item item) {
    QString address = item->Address();
    if (item->IsLibraryItem() && address.endsWith("/children")) address.chop(int(strlen("/children")));
    co_return co_await SendCommandAsync(
        "mirror/details",
        co_await SetServerParametersAsync({{"key", ToRelativeUri(address)}}, *TavuClient::FromItem(*item), item));
}

}  // namespace TavuNet
