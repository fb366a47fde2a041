#include "AcceptsConnections.h"

#include <Async/Clock.h>
#include <Net/Http/NetworkReply.h>

#include <QNetworkProxy>
#include <QSslCertificate>
#include <QSslConfiguration>
#include <QTcpSocket>

namespace TavuNet {

namespace {

using namespace std::chrono_literals;

/// The reply once it has finished; null after the time limit.
Async::Task<NetworkReply> AskAsync(QUrl address, std::chrono::milliseconds timeout, std::stop_token token) {
    Async::Scope wait(token);
    wait.EndAfter(timeout, Async::Clock::Current());
    const std::shared_ptr<QNetworkAccessManager> network(newAccessManager(), std::mem_fn(&QObject::deleteLater));
    network->setProxy(QNetworkProxy::NoProxy);
    const NetworkReply reply(network, network->get(QNetworkRequest(address)));  // which belongs to the manager
    while (!reply->isFinished()) {
        const auto news = Progress(reply, wait.Token());
        co_await news.Ended();
        Async::ThrowIfCanceled(token);
        if (wait.Token().stop_requested()) co_return nullptr;
    }
    co_return reply;
}

/// Only connects, as `QNetworkAccessManager::connectToHost` and `connectToHostEncrypted` do.
Async::Task<NetworkReply> ConnectAsync(QUrl address, const char* scheme, std::chrono::milliseconds timeout,
                                       std::stop_token token) {
    address.setScheme(scheme);
    return AskAsync(address, timeout, token);
}

}  // namespace

Async::Task<PortUse> FindPortUseAsync(QUrl address, std::chrono::milliseconds timeout, std::stop_token token) {
    const auto connected = co_await ConnectAsync(address, "preconnect-http", timeout, token);
    if (!connected || connected->error() != QNetworkReply::NoError) co_return PortUse::None;

    QTcpSocket silent;  // a router whose server is off hangs up before anybody has asked for something
    silent.setProxy(QNetworkProxy::NoProxy);
    silent.connectToHost(address.host(), quint16(address.port(80)));

    // Some servers wait for the rest of what they take for a plain request.
    constexpr auto patience = 2s;
    const auto encrypted = co_await ConnectAsync(address, "preconnect-https", patience, token);
    if (silent.error() == QAbstractSocket::RemoteHostClosedError) co_return PortUse::None;
    if (!encrypted || encrypted->sslConfiguration().peerCertificate().isNull()) co_return PortUse::PlainHttp;

    address.setPath("/identity");
    const auto answer = co_await AskAsync(address, patience, token);
    if (!answer) co_return PortUse::None;  // it takes its time, which does not tell what it speaks
    const int status = answer->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    const bool isRefused = status == 0 || status == 400;  // some https servers explain in plain http what is wrong
    co_return isRefused ? PortUse::OnlyHttps : PortUse::PlainHttp;
}

}  // namespace TavuNet
