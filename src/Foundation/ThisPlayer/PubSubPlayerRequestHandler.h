#pragma once

#include <Async/Object.h>
#include <Async/Task.h>
#include <Net/PubSub/TavuPubSubMessage.h>

#include <QObject>

namespace TavuNet {
class MyTavuPubSubClient;
}

namespace Tavu {

class PlayerRequestHandler;
struct PlayerCommand;

/// Handles commands of controllers that cannot reach this device, and send them through the account service. Each
/// command names the address for its answer. Main thread only.
class PubSubPlayerRequestHandler : public QObject, public Async::Object {
public:
    /// `client` must outlive this object.
    PubSubPlayerRequestHandler(std::shared_ptr<PlayerRequestHandler> player, TavuNet::MyTavuPubSubClient& client)
        : player_(std::move(player)), client_(client) {}

    bool IsRunning() const { return bool(subscription_); }
    void SetIsRunning(bool isRunning);

private:
    Async::Task<> ProcessAsync(TavuNet::TavuPubSubMessage message);

    const std::shared_ptr<PlayerRequestHandler> player_;
    TavuNet::MyTavuPubSubClient& client_;
    QMetaObject::Connection subscription_;
};

}  // namespace Tavu
