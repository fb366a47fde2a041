#include "OpenServer.h"

#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/InnerExceptions.h>
#include <Net/Tools/LenientNumber.h>
#include <Net/Tools/VersionParser.h>

#include <QHostAddress>

namespace Tavu {

using namespace TavuNet;

namespace {

using Connection = std::shared_ptr<TavuConnection>;

QString ExplainFailure(const std::exception_ptr& failure, const QUrl& address) {
    const QString host = address.host();
    const auto isNetworkError = [&](QNetworkReply::NetworkError code) {
        return IsOrComesOf<HttpRequestException>(failure, [&](const auto& error) { return error.code == code; });
    };
    if (isNetworkError(QNetworkReply::HostNotFoundError)) return QObject::tr("Can’t find %1 on the network").arg(host);
    if (isNetworkError(QNetworkReply::ConnectionRefusedError))
        return QObject::tr("Found %1, but nothing responds on port %2").arg(host).arg(address.port());
    if (isNetworkError(QNetworkReply::SslHandshakeFailedError))
        return QObject::tr("Can’t use %1. Its certificate isn’t valid.").arg(host);
    const auto hasStatus = [&](int first, int last) {
        return IsOrComesOf<TavuHttpException>(
            failure, [&](const auto& error) { return first <= error.statusCode && error.statusCode <= last; });
    };
    if (hasStatus(401, 401))
        return QObject::tr("%1 refused access. Sign in with the account that owns this server.").arg(host);
    if (hasStatus(500, 599)) return QObject::tr("%1 has a problem. Try again later.").arg(host);
    const bool isSilent = IsTimeoutException(failure) ||
                          IsOrComesOf<HttpRequestException>(
                              failure, [](const auto& error) { return error.code != QNetworkReply::ProtocolFailure; });
    return (isSilent ? QObject::tr("%1 isn’t responding") : QObject::tr("No media server found at %1")).arg(host);
}

/// Reads the two fields of the form. Users also enter a port in the first one, or paste a whole address: then the port
/// in it takes precedence.
QUrl ReadAddress(const QString& host, const QString& port) {
    const QUrl typed(host.contains("://") ? host : "http://" + host);
    const QUrl whole = typed.isValid() ? typed : QUrl();  // an IPv6 address without brackets is not valid here
    const int portNumber = whole.port(ParseLenient<int>(port.toStdString()).value_or(-1));
    if (!IsValidPort(portNumber)) throw WrongPortException(QObject::tr("Please enter a valid port"));
    const QUrl address =
        TryCreateUri(IsHttpsScheme(whole) ? "https" : "http", whole.isEmpty() ? host : whole.host(), portNumber);
    if (address.isEmpty()) throw TavuException(QObject::tr("Please provide a valid hostname"));
    return address;
}

/// Whether plain http has failed as it does at servers that speak only https: they hang up, or call it a bad request.
bool MayWantHttps(const std::exception_ptr& failure) {
    return IsOrComesOf<HttpRequestException>(
               failure, [](const auto& error) { return error.code == QNetworkReply::RemoteHostClosedError; }) ||
           IsOrComesOf<TavuHttpException>(failure, [](const auto& error) { return error.statusCode == 400; });
}

/// Returns the server's root document, which identifies it. With `mayChangeScheme`, a server that does not speak plain
/// http is asked over https, and the connection has that address then.
Async::Task<TavuClient::Container> AskServerAsync(Connection connection, bool mayChangeScheme, std::stop_token token) {
    try {
        const TavuClient client(connection, TavuNet::Timeouts::TestLocalConnection);
        const auto answer = co_await client.GetContainerAsync("/", token);
        if (answer->Get("machineIdentifier").isEmpty()) throw TavuException("Any server could have said this");
        co_return answer;
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        if (!mayChangeScheme || !MayWantHttps(std::current_exception()))
            throw TavuException(ExplainFailure(std::current_exception(), connection->address));
    }
    connection->address.setScheme("https");
    co_return co_await AskServerAsync(connection, false, token);
}

/// The server's certificate is for names that contain its IP address.
QList<QUrl> SecureNamesOf(const TavuServer& server, QUrl address) {
    QList<QUrl> names;
    const QString host = address.host().replace('.', '-');
    if (QHostAddress(address.host()).protocol() != QAbstractSocket::IPv4Protocol) return names;
    address.setScheme("https");
    for (const QString& domain : server.secureDomains) {
        address.setHost(host + '.' + domain);
        names << address;
    }
    return names;
}

/// The server at this address, when it lets nobody in without a token, but the user has one for it. Null for others.
Async::Task<std::shared_ptr<TavuServer>> FindListedServerAsync(Connection connection, std::stop_token token) {
    try {
        const TavuClient client(connection, TavuNet::Timeouts::TestLocalConnection);
        const auto answer = co_await client.GetContainerAsync("/identity", token);
        const auto server = TavuServerManager::Current()->FindServer(answer->Get("machineIdentifier"));
        co_return server && !server->GetAnyAccessToken().isEmpty() ? server : nullptr;
    } catch (const TavuException&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        co_return nullptr;
    }
}

}  // namespace

Async::Task<std::shared_ptr<TavuServer>> AddServerAddressAsync(QString host, QString port, QString serverId,
                                                               std::stop_token token) {
    const auto connection = std::make_shared<TavuConnection>(ReadAddress(host.trimmed(), port));
    connection->ownership = ConnectionOwnership::Owned;

    TavuClient::Container answer;
    std::exception_ptr failure;
    try {
        answer = co_await AskServerAsync(connection, !host.contains("://"), token);
    } catch (const TavuException&) {
        failure = std::current_exception();
        if (IsOperationCanceledException(failure)) throw;
    }
    const auto listed = failure ? co_await FindListedServerAsync(connection, token) : nullptr;
    if (failure && !listed) std::rethrow_exception(failure);
    const QString id = listed ? listed->id : answer->Get("machineIdentifier");
    if (!serverId.isEmpty() && id != serverId)
        throw TavuException(QObject::tr("The connection does not resolve to the same server"));

    auto* manager = TavuServerManager::Current();
    auto server = manager->FindServer(id);
    // A server that belongs to nobody may show everything to anybody.
    if (manager->MyTavuAccount().isRestricted && (!server || WasTypedInByHand(*server)))
        throw TavuException(QObject::tr("%1 isn’t shared with you. Ask the administrator of your home to share it.")
                                .arg(connection->address.host()));
    if (server) {
        // Anybody can announce an address, so one that was only announced is still to be added.
        const auto isSame = [&](const Connection& known) {
            return known->address == connection->address && known->origin != ConnectionOrigin::Discovered;
        };
        if (std::ranges::any_of(server->Connections(), isSame)) {
            if (serverId.isEmpty()) co_return server;
            throw TavuException(QObject::tr("That connection is already known"));
        }
    } else {
        const auto version = VersionParser::TryParse(answer->Get("version"));
        if (!version) throw TavuException(QObject::tr("Unable to read version information from server."));
        server = std::make_shared<TavuServer>(id);
        server->name = answer->Get("friendlyName");
        server->version = *version;
    }
    manager->ChangeTogether([&] {
        if (!manager->FindServer(id)) manager->AddServer(server);
        const Connection merged = manager->MergeConnection(server, connection);
        if (!merged) manager->AddConnection(connection, server);  // a link-local address, as of a server on a cable
        if (answer) (merged ? merged : connection)->SetConnectionState(ConnectionState::Available, answer.get());
        if (listed)
            for (const QUrl& address : SecureNamesOf(*server, connection->address)) {
                const auto secure = std::make_shared<TavuConnection>(address);
                secure->ownership = connection->ownership;
                manager->MergeConnection(server, secure);
            }
        manager->SelectBestPrimaryServer();  // the user may have had none
    });
    if (listed) co_await server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, token);
    co_return server;
}

Async::Task<> OpenServerAsync(QString address, std::stop_token token) {
    auto* manager = TavuServerManager::Current();
    const auto connection =
        std::make_shared<TavuConnection>(QUrl(address).adjusted(QUrl::RemovePath | QUrl::RemoveQuery));
    connection->ownership = ConnectionOwnership::Owned;
    const auto root = co_await AskServerAsync(connection, false, token);
    const QString id = root->Get("machineIdentifier");

    manager->MergeConnection(std::make_shared<TavuServer>(id), connection);
    const auto server = manager->FindServer(id);
    if (!server) throw TavuException("The media server is of no use");
    co_await server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, token);
    manager->SetPrimaryServer(server);
}

}  // namespace Tavu
