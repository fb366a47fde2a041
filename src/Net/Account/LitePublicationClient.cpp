#include "LitePublicationClient.h"

#include <Net/Devices/Addresses.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>

namespace TavuNet {

namespace {

Async::Task<> Publish(LitePublicationClient publication, QString accessToken, std::stop_token token) {
    const auto service = publication.MakeClient(accessToken);
    const auto port = SelfServerPort();
    if (!port) throw TavuException("HTTP listener is not open");

    QString path = "/devices/" + ToPathSegment(TavuDefaultHttpHeaders::Current().clientIdentifier);
    QChar separator = '?';
    for (const QString& address : GetPublicAddresses()) {
        const QString uri = QStringLiteral("http://%1:%2").arg(address).arg(*port);
        path += separator + QStringLiteral("Connection[][uri]=") + EscapeDataString(uri);
        separator = '&';
    }
    const auto response = co_await service->PutAsync(path, token);
    co_await response->ThrowIfUnsuccessfulAsync(token);
}

}  // namespace

Async::Task<> LitePublicationClient::PublishAsync(QString accessToken, std::stop_token token) const {
    return Publish(*this, accessToken, token);
}

}  // namespace TavuNet
