#pragma once

#include "TavuConnection.h"

#include <QList>
#include <QVersionNumber>

namespace TavuNet {

/// What a device offers to the account's other devices.
enum class TavuProvide { Player = 1, Controller = 2, Server = 4, SyncTarget = 8 };
Q_DECLARE_FLAGS(TavuProvides, TavuProvide)
Q_DECLARE_OPERATORS_FOR_FLAGS(TavuProvides)

/// A server or a player, with the ways to reach it. Requests take the active one. Main thread only.
class TavuDevice : public std::enable_shared_from_this<TavuDevice> {
public:
    explicit TavuDevice(QString id) : id(std::move(id)) {}
    virtual ~TavuDevice() = default;

    const QString id;  ///< the machine identifier
    QString name;
    QString product;
    QVersionNumber version;
    ConnectionCapabilities capabilities = ConnectionCapability::Unknown;
    bool isOnOurNetwork = false;

    /// Plain http that waits for the user's permission; mostly none.
    std::shared_ptr<TavuConnection> connectionQueuedForApproval;

    /// In the order in which they were added.
    QList<std::shared_ptr<TavuConnection>> Connections() const { return connections_; }
    /// Takes the place of the one with the same address. The first connection becomes the active one.
    void AddOrReplaceConnection(const std::shared_ptr<TavuConnection>& connection);

    std::shared_ptr<TavuConnection> ActiveConnection() const { return activeConnection_; }
    /// False for a connection that the device does not list.
    bool TrySetActiveConnection(const std::shared_ptr<TavuConnection>& connection);

    /// The first token among the connections, empty when none has one.
    QString GetAnyAccessToken() const;

    /// A copy for another thread, with copies of its connections.
    virtual std::shared_ptr<TavuDevice> Copy() const = 0;

protected:
    template <class Device>
    static std::shared_ptr<TavuDevice> CopyOf(const Device& device) {
        const auto copy = std::make_shared<Device>(device);
        copy->CopyConnections();
        return copy;
    }

private:
    void CopyConnections();

    QList<std::shared_ptr<TavuConnection>> connections_;
    std::shared_ptr<TavuConnection> activeConnection_;
};

}  // namespace TavuNet
