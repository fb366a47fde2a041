#include "AcceptsConnections.h"

#include <Async/Clock.h>
#include <Net/Http/NetworkReply.h>

#include <QNetworkProxy>

namespace TavuNet {

Async::Task<bool> AcceptsConnectionsAsync(QUrl address, std::chrono::milliseconds timeout, std::stop_token token) {
    Async::Scope wait(token);
    wait.EndAfter(timeout, Async::Clock::Current());
    const std::shared_ptr<QNetworkAccessManager> network(newAccessManager(), std::mem_fn(&QObject::deleteLater));
    network->setProxy(QNetworkProxy::NoProxy);
    address.setScheme("preconnect-http");  // as in `QNetworkAccessManager::connectToHost`
    const NetworkReply reply(network, network->get(QNetworkRequest(address)));  // which belongs to the manager
    while (!reply->isFinished()) {
        const auto news = Progress(reply, wait.Token());
        co_await news.Ended();
        Async::ThrowIfCanceled(token);
        if (wait.Token().stop_requested()) co_return false;
    }
    co_return reply->error() == QNetworkReply::NoError;
}

}  // namespace TavuNet
