#pragma once

#include "TavuConnection.h"

#include <Async/Changes.h>
#include <Platform/Desktop/Announcer.h>

#include <QList>
#include <QObject>
#include <QVersionNumber>

#include <compare>

namespace TavuNet {

/// Guards what is known of devices. Whatever happens to one, or to the server manager, is told when the whole change is
/// over, so nobody ever sees half of it.
inline Async::Changes deviceChanges;

/// What a device offers to the account's other devices.
enum class TavuProvide { Player = 1, Controller = 2, Server = 4, SyncTarget = 8 };
Q_DECLARE_FLAGS(TavuProvides, TavuProvide)
Q_DECLARE_OPERATORS_FOR_FLAGS(TavuProvides)

/// What a device tells, on the main thread. A copy of a device tells nothing.
class TavuDeviceSignals : public QObject, public Platform::Announcer {
    Q_OBJECT
public:
    TavuDeviceSignals() = default;
    TavuDeviceSignals(const TavuDeviceSignals&) : QObject(), Announcer() {}

signals:
    /// Something about it or about one of its connections, told before the signal that says what: for whoever keeps
    /// copies.
    void changed();
    /// Either may be null.
    void activeConnectionChanged(const std::shared_ptr<TavuNet::TavuConnection>& activated,
                                 const std::shared_ptr<TavuNet::TavuConnection>& deactivated);
    /// Null means that there is no active connection any more; that counts as `Unavailable`.
    void activeConnectionStateChanged(const std::shared_ptr<TavuNet::TavuConnection>& connection,
                                      TavuNet::ConnectionState previousState, TavuNet::ConnectionState newState);
    /// Only plain http is left. `SetConnectionChangeApproved` takes the user's answer.
    void connectionChangeApprovalRequested(const std::shared_ptr<TavuNet::TavuConnection>& connection);
};

/// A server or a player, with the ways to reach it. Requests take the active one. Main thread only.
class TavuDevice : public TavuDeviceSignals, public std::enable_shared_from_this<TavuDevice> {
public:
    using Connection = std::shared_ptr<TavuConnection>;

    explicit TavuDevice(QString id) : id(std::move(id)) {}

    const QString id;  ///< the machine identifier
    QString name;
    QString product;
    QVersionNumber version;
    ConnectionCapabilities capabilities = ConnectionCapability::Unknown;
    bool isOnOurNetwork = false;  ///< by the account service, where that knows the device; see `IsInLocalNetwork`
    /// The uptime of this machine when the device last announced itself in the local network that we are in.
    std::optional<std::chrono::milliseconds> heardAt;
    bool isPresent = false;  ///< the account service sees it
    bool hasRelay = false;

    /// Too old for us.
    virtual bool IsObsolete() const = 0;
    /// For the log.
    virtual QString ToString() const { return name; }

    /// In the order in which they were added.
    QList<Connection> Connections() const { return connections_; }
    /// Takes the place of the one with the same address; a relay takes that of the relay before, unless that one leads
    /// to the primary server just now. The first connection becomes the active one.
    void AddOrReplaceConnection(const Connection& connection);
    void RemoveConnection(const Connection& connection);
    /// The first one to the host and port of `address`, whatever the scheme.
    Connection GetConnectionForAddress(const QUrl& address) const;
    /// The first token among the connections, empty when none has one.
    QString GetAnyAccessToken() const;

    Connection ActiveConnection() const { return activeConnection_; }
    /// False for a connection that the device does not list.
    bool TrySetActiveConnection(const Connection& connection);
    bool IsAvailable() const;
    bool IsUnavailable() const;
    /// Also while there is no active connection.
    bool IsLocal() const;

    enum class KeepCurrent { No, Yes };
    /// Makes the connection active that looks best by what is known. Keeping the current one means that it goes only
    /// for a better one that may work.
    void ChooseActiveConnectionNoTest(KeepCurrent keepCurrent);
    enum class Loopback { First, Last };
    /// Less when `a` is the better one; `caller` is for the log. An address that only this machine can reach comes last
    /// when the connection is for another one.
    std::partial_ordering CompareConnections(const char* caller, const Connection& a, const Connection& b,
                                             bool preferLocal, Loopback loopback = Loopback::First) const;

    /// Plain http that waits for the user's permission; mostly null.
    Connection ConnectionQueuedForApproval() const { return queuedConnection_; }
    /// False when this connection does not wait (any more).
    bool SetConnectionChangeApproved(const Connection& connection, bool isApproved);

    enum class TestUntil { AllAreDone, OneIsActive };
    /// Tests the connections that are worth it, the better ones first, and makes the best that works active. Returns
    /// whether there is one. Never fails.
    Async::Task<bool> TryTestConnectionsAsync(TestForce force, TestUntil until, std::stop_token token);
    /// Whether it answers now, whatever its connections have proved before: for who has just missed an answer. Fails
    /// only by cancellation.
    Async::Task<bool> IsReachableAsync(std::stop_token token);
    /// Whether the router keeps the names of its machines' secure addresses from us.
    Async::Task<bool> IsDnsRebindingProtectionPreventingConnectionAsync();

    /// What the answer to "/" says that a server can do.
    static ConnectionCapabilities GetCapabilities(const TavuContainer& answer);

    /// A copy for another thread, with copies of its connections.
    virtual std::shared_ptr<TavuDevice> Copy() const = 0;

protected:
    /// The answer to a test says how the device is called, and more.
    virtual void OnConnectionTestedAvailable(const TavuContainer& answer) = 0;

    template <class Device>
    static std::shared_ptr<TavuDevice> CopyOf(const Device& device) {
        const auto copy = std::make_shared<Device>(device);
        copy->CopyConnections();
        return copy;
    }

private:
    friend TavuConnection;  // tells of its changes
    friend struct ConnectionTests;

    /// Whoever waits for a connection to become active; the user's permission may come in between.
    using Activation = Async::Completion<>;

    void CopyConnections();
    Connection CopyConnection(const Connection& connection);

    using Change = Async::Changes::Change;
    void TellChanged(Change& change);
    void TellActiveState(Change& change, ConnectionState previous);
    /// What the answer to a test says of the device, whatever it is.
    void LearnFrom(const TavuContainer& answer);
    bool TryPromoteToActiveConnection(const Connection& connection, std::optional<Activation> activation = {});

    QList<Connection> connections_;
    Connection activeConnection_;
    Connection queuedConnection_;
    std::optional<Activation> queuedActivation_;
    bool isChangeWaiting_ = false;  ///< to be told
};

}  // namespace TavuNet
