#include "FailureText.h"

#include <Foundation/Playback/PlayerError.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/NetworkPlace.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Services/Resources.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/InnerExceptions.h>
#include <Net/Tracing/ExceptionText.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// The name of the server at this address; empty when nobody knows it.
QString FindName(const QUrl& address) {
    if (MyTavuHosts::IsMyTavuHost(address.host())) return AccountServiceName();
    const auto isThere = [&](const auto& connection) { return IsSameEndpoint(connection->address, address); };
    for (const auto& server : TavuServerManager::Current()->AllServers())
        if (std::ranges::any_of(server->Connections(), isThere)) return server->name;
    return {};
}

}  // namespace

QString AccountServiceName() { return QObject::tr("The account service"); }

QString FailureText(const std::exception_ptr& failure, const QString& server) {
    const QString message = QString::fromStdString(GetMessage(failure));
    QString name = server;
    int status = 0;
    QUrl address;
    try {
        std::rethrow_exception(failure);
    } catch (const TavuHttpException& error) {
        if (message != TavuHttpException(error.statusCode).what()) return message;
        status = error.statusCode;
        address = error.address;
    } catch (...) {
        const auto isItsMessage = [&](const HttpRequestException& error) {
            return message == error.what() && error.code != QNetworkReply::ContentAccessDenied;
        };
        if (!IsTimeoutException(failure) && !IsOrComesOf<HttpRequestException>(failure, isItsMessage)) return message;
    }
    const bool isWebPage = IsOrComesOf<WebPageException>(failure, [&](const WebPageException& page) {
        address = page.address;
        return true;
    });
    if (const QString found = FindName(address); !found.isEmpty()) name = found;
    if (name.isEmpty()) name = QObject::tr("The server");
    // Networks also redirect to their login page, which is not followed when something is to be changed.
    if (isWebPage || status / 100 == 3)
        return QObject::tr("%1 isn’t responding. This network may need you to sign in first.").arg(name);
    if (!status && name == AccountServiceName())
        return TavuNet::Resources::GetString("CannotReachMyTavu_Exception_Message");
    if (!status) return QObject::tr("%1 isn’t responding. It may be asleep, or this device may be offline.").arg(name);
    if (status == 401 || status == 403) return QObject::tr("%1 refused access.").arg(name);
    if (status == 404 && IsSelfServer(address) && SyncStorage::Current()->IsDiskMissing())
        return PlayerError{PlayerError::Cause::DiskMissing}.Reason({});
    if (status == 404) return QObject::tr("%1 can’t find this.").arg(name);
    if (status == 507) return QObject::tr("%1’s disk is full. Free up some space there, then try again.").arg(name);
    return QObject::tr("%1 has a problem (error %2). Try again later.").arg(name, QString::number(status));
}

}  // namespace Tavu
