#pragma once

#include <Net/Devices/TavuConnection.h>
#include <Net/Services/Timeouts.h>

#include <QString>

#include <memory>

namespace TavuNet {

class TavuAddressableObject;

/// The request layer's handle on one server, player or service: a connection and a time limit. A client is immutable and
/// may be used on any thread: what it needs of its connection and device it copied when it was made, on the main thread.
class TavuClient {
public:
    static constexpr int DefaultPort = 32400;

    explicit TavuClient(const std::shared_ptr<TavuConnection>& connection,
                        std::chrono::milliseconds timeout = Timeouts::ClientDefault);

    /// The best client for an object that a server sent: that of the server which it names, else the one it came by.
    static std::shared_ptr<const TavuClient> FromItem(const TavuAddressableObject& object);

    std::chrono::milliseconds Timeout() const { return timeout_; }

    // What stands at the other end.
    bool IsMyTavu() const { return type_ == TavuConnectionType::MyTavu; }
    bool IsLocalServer() const { return type_ == TavuConnectionType::Local; }
    bool IsRemoteServer() const { return type_ == TavuConnectionType::Remote; }
    bool IsLocalOrOwnedServer() const { return IsLocalServer() || ownership_ == ConnectionOwnership::Owned; }
    bool IsHomeServer() const { return ownership_ == ConnectionOwnership::Home; }
    bool IsSecondaryServer() const;
    bool IsMultiuserServer() const;
    bool IsSelf() const;
    /// Null without a device.
    const QString& DeviceId() const { return deviceId_; }
    const QString& DeviceName() const { return deviceName_; }
    const QUrl& Address() const { return address_; }

    /// The address of `path` on this server, with the access token where the rules allow it.
    QString MakeAbsoluteUrl(const QString& path) const;

private:
    std::chrono::milliseconds timeout_;
    QUrl address_;
    TavuConnectionType type_;
    ConnectionOwnership ownership_;
    ConnectionCapabilities capabilities_;
    QString deviceId_;
    QString deviceName_;
};

}  // namespace TavuNet
