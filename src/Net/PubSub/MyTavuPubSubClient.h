#pragma once

#include "EventSource.h"
#include "TavuPubSubMessage.h"

#include <Net/Account/MyTavuAccount.h>

namespace TavuNet {

/// Receives the messages of other devices to this one, which the account service forwards. Stays connected until
/// `Disconnect`. Main thread only.
class MyTavuPubSubClient : public QObject {
    Q_OBJECT
public:
    explicit MyTavuPubSubClient(Async::Clock& clock) : clock_(clock) {}

    /// True from `Connect` to `Disconnect`, also while the stream is connecting again.
    bool IsConnected() const { return source_ != nullptr; }
    /// Subscribes to the messages for this user and device. Does nothing when the installation names no such service.
    void Connect(const QString& deviceUuid, const MyTavuAccount& account);
    void Disconnect();

signals:
    void isConnectedChanged(bool isConnected);
    void messageReceived(const TavuNet::TavuPubSubMessage& message);

private:
    void OnEventReceived(const ServerSentEvent& event);

    Async::Clock& clock_;
    std::shared_ptr<EventSource> source_;
};

}  // namespace TavuNet
