#pragma once

#include "EventSource.h"
#include "TavuPubSubMessage.h"

#include <Net/Account/MyTavuAccount.h>

namespace TavuNet {

/// The channel through which the account service hands on what other devices have to say to this one. It stays open
/// until somebody closes it. Main thread only.
class MyTavuPubSubClient : public QObject {
    Q_OBJECT
public:
    explicit MyTavuPubSubClient(Async::Clock& clock) : clock_(clock) {}

    /// Whether the channel is to be open; it may just be connecting again.
    bool IsConnected() const { return source_ != nullptr; }
    /// For one user, and this device. Without such a service nothing ever comes.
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
