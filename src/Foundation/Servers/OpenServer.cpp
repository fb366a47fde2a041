#include "OpenServer.h"

#include <Async/Scope.h>
#include <Async/Together.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/NetworkPlace.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/InnerExceptions.h>
#include <Net/Tools/LenientNumber.h>
#include <Net/Tools/VersionParser.h>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

using Connection = std::shared_ptr<TavuConnection>;

bool HasStatus(const std::exception_ptr& failure, int first, int last) {
    return IsOrComesOf<TavuHttpException>(
        failure, [&](const auto& error) { return first <= error.statusCode && error.statusCode <= last; });
}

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
    if (HasStatus(failure, 401, 401)) {
        const QString refusal = QObject::tr("%1 refused access.").arg(host);
        return MyTavuHosts::MyTavuUrl().isEmpty()
                   ? refusal
                   : refusal + ' ' + QObject::tr("Sign in with the account that owns this server.");
    }
    if (HasStatus(failure, 500, 599)) return QObject::tr("%1 has a problem. Try again later.").arg(host);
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

/// Whether the account service lists the server, which then may let nobody in without a token.
bool HasToken(const TavuServer& server) { return !server.GetAnyAccessToken().isEmpty(); }

/// Returns the server's root document, which identifies it. One that refuses it may still say who it is: that is enough
/// where the user has a token for it. With `mayChangeScheme`, a server that does not speak plain http is asked over
/// https, and the connection has that address then.
Async::Task<TavuClient::Container> AskServerAsync(Connection connection, bool mayChangeScheme, std::stop_token token) {
    const TavuClient client(connection, TavuNet::Timeouts::TestLocalConnection);
    std::exception_ptr failure;
    try {
        const auto answer = co_await client.GetContainerAsync("/", token);
        if (answer->Get("machineIdentifier").isEmpty()) throw TavuException("Any server could have said this");
        co_return answer;
    } catch (const TavuException&) {
        failure = std::current_exception();
        if (IsOperationCanceledException(failure)) throw;
    }
    if (mayChangeScheme && MayWantHttps(failure)) {
        connection->address.setScheme("https");
        co_return co_await AskServerAsync(connection, false, token);
    }
    if (HasStatus(failure, 401, 401)) {
        try {
            const auto identity = co_await client.GetContainerAsync("/identity", token);
            const auto server = TavuServerManager::Current()->FindServer(identity->Get("machineIdentifier"));
            if (server && HasToken(*server)) co_return identity;
        } catch (const TavuException&) {
            if (IsOperationCanceledException(std::current_exception())) throw;
        }
    }
    throw TavuException(ExplainFailure(failure, connection->address));
}

/// Looks for a known server that proves with its certificate that it is at this address: the names in it contain the IP
/// address. Such a server may let nobody in without a token, nor speak plain http. The connection has its secure
/// address then. Null when there is none.
Async::Task<std::shared_ptr<TavuServer>> FindProvedServerAsync(Connection connection, std::stop_token token) {
    QUrl address = connection->address;
    // Whoever types https and a name has a certificate for it, and the name stays when the IP address changes.
    if (IsHttpsScheme(address) && QHostAddress(address.host()).isNull()) co_return nullptr;
    Async::Scope wait(token);
    const auto search = FindIpAddressesAsync(address.host(), wait.Token());
    co_await Async::First(search, Async::Clock::Current().DelayAsync(std::chrono::seconds(2), wait.Token()));
    const auto found = search.IsDone() ? search.Get() : QList<QHostAddress>();  // a name service may be silent
    const auto ip = std::ranges::find(found, QAbstractSocket::IPv4Protocol, &QHostAddress::protocol);
    if (ip == found.end()) co_return nullptr;
    const QString name = ip->toString().replace('.', '-') + '.';
    address.setScheme("https");
    for (const auto& server : TavuServerManager::Current()->AllServers(ObsoleteServers::Included))
        for (const QString& domain : server->secureDomains) {
            address.setHost(name + domain);
            try {
                const TavuClient client(std::make_shared<TavuConnection>(address), std::chrono::seconds(2));
                const auto answer = co_await client.GetContainerAsync("/identity", token);
                if (answer->Get("machineIdentifier") != server->id) continue;
                connection->address = address;
                co_return server;
            } catch (const TavuException&) {
                if (IsOperationCanceledException(std::current_exception())) throw;
                if (IsTimeoutException(std::current_exception())) co_return nullptr;  // nor will the others answer
            }
        }
    co_return nullptr;
}

}  // namespace

Async::Task<std::shared_ptr<TavuServer>> AddServerAddressAsync(QString host, QString port, QString serverId,
                                                               std::stop_token token) {
    const auto connection = std::make_shared<TavuConnection>(ReadAddress(host.trimmed(), port));
    connection->ownership = ConnectionOwnership::Owned;

    auto* manager = TavuServerManager::Current();
    auto server = co_await FindProvedServerAsync(connection, token);
    const bool isProved = server != nullptr;
    TavuClient::Container answer;
    if (!isProved) {
        answer = co_await AskServerAsync(connection, !host.contains("://"), token);
        server = manager->FindServer(answer->Get("machineIdentifier"));
    }
    const QString id = server ? server->id : answer->Get("machineIdentifier");
    if (!serverId.isEmpty() && id != serverId)
        throw TavuException(QObject::tr("The connection does not resolve to the same server"));

    // A server that belongs to nobody may show everything to anybody.
    if (manager->MyTavuAccount().isRestricted && (!server || WasTypedInByHand(*server)))
        throw TavuException(QObject::tr("%1 isn’t shared with you. Ask the administrator of your home to share it.")
                                .arg(connection->address.host()));
    const bool hasToken = server && HasToken(*server);
    if (server) {
        // Anybody can announce an address, so one that was only announced is still to be added.
        const auto isSame = [&](const Connection& known) {
            return known->address == connection->address && known->origin != ConnectionOrigin::Discovered;
        };
        if (std::ranges::any_of(server->Connections(), isSame)) {
            if (serverId.isEmpty()) co_return server;
            throw TavuException(QObject::tr("That connection is already known"));
        }
        // Whoever is there would get the user's token.
        if (hasToken && !isProved && serverId.isEmpty())
            throw UnprovedServerException(
                QObject::tr("%1 says it’s %2, but can’t prove it. If you know it is, connect again.")
                    .arg(connection->address.host(), server->name),
                id);
        if (hasToken) connection->ownership = server->Ownership();  // it may be a friend's
    } else {
        const auto version = VersionParser::TryParse(answer->Get("version"));
        if (!version) throw TavuException(QObject::tr("Unable to read version information from server."));
        server = std::make_shared<TavuServer>(id);
        server->name = answer->Get("friendlyName");
        server->version = *version;
    }
    Connection added;
    manager->ChangeTogether([&] {
        if (!manager->FindServer(id)) manager->AddServer(server);
        added = manager->MergeConnection(server, connection);
        if (!added) manager->AddConnection(added = connection, server);  // link-local, as of a server on a cable
        if (!hasToken && answer) added->SetConnectionState(ConnectionState::Available, answer.get());
    });
    if (added->State() != ConnectionState::Available) co_await added->TryTestConnectionAsync(TestForce::Always, token);
    manager->SelectBestPrimaryServer();  // the user may have had none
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
