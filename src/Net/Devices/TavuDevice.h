#pragma once

#include "TavuConnection.h"

#include <Async/Changes.h>

#include <QList>
#include <QObject>
#include <QVersionNumber>

#include <compare>

namespace TavuNet {

/// Guards the data of devices and of the server manager. Their signals are sent when the whole change is complete, so
/// no listener ever sees half of it.
inline Async::Changes deviceChanges;

/// What a device offers to the account's other devices.
enum class TavuProvide { Player = 1, Controller = 2, Server = 4, SyncTarget = 8 };
Q_DECLARE_FLAGS(TavuProvides, TavuProvide)
Q_DECLARE_OPERATORS_FOR_FLAGS(TavuProvides)

/// The signals of a device, on the main thread. A copy of a device sends none.
class TavuDeviceSignals : public QObject {
    Q_OBJECT
public:
    TavuDeviceSignals() = default;
    TavuDeviceSignals(const TavuDeviceSignals&) : QObject() {}

signals:
    /// Something about the device or one of its connections has changed. Sent before the signal that says what, for
    /// those who keep copies.
    void changed();
    /// Either may be null.
    void activeConnectionChanged(const std::shared_ptr<TavuNet::TavuConnection>& activated,
                                 const std::shared_ptr<TavuNet::TavuConnection>& deactivated);
    /// `connection` is null when there is no active connection any more, which counts as `Unavailable`.
    void activeConnectionStateChanged(const std::shared_ptr<TavuNet::TavuConnection>& connection,
                                      TavuNet::ConnectionState previousState, TavuNet::ConnectionState newState);
    /// Only plain http is left. `SetConnectionChangeApproved` takes the user's answer.
    void connectionChangeApprovalRequested(const std::shared_ptr<TavuNet::TavuConnection>& connection);
};

/// A server or a player, with its connections. Requests use the active one. Main thread only.
class TavuDevice : public TavuDeviceSignals, public std::enable_shared_from_this<TavuDevice> {
public:
    using Connection = std::shared_ptr<TavuConnection>;

    explicit TavuDevice(QString id) : id(std::move(id)) {}

    const QString id;  ///< the machine identifier
    QString name;
    QString product;
    QVersionNumber version;
    ConnectionCapabilities capabilities = ConnectionCapability::Unknown;
    bool isOnOurNetwork = false;  ///< by the account service, if it knows the device; see `IsInLocalNetwork`
    /// The uptime of this machine when the device last announced itself in the present local network.
    std::optional<std::chrono::milliseconds> heardAt;
    bool isPresent = false;  ///< the account service is in contact with it
    bool hasRelay = false;

    /// Its version is too old for us.
    virtual bool IsObsolete() const = 0;
    /// For the log.
    virtual QString ToString() const { return name; }

    /// In the order in which they were added.
    QList<Connection> Connections() const { return connections_; }
    /// Replaces the connection with the same address. A relay replaces the one before, unless that is in use for the
    /// primary server. The first connection becomes the active one.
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
    /// True also while there is no active connection.
    bool IsLocal() const;

    enum class KeepCurrent { No, Yes };
    /// Activates the connection that looks best, without a test. `KeepCurrent::Yes` replaces the present one only by a
    /// better one that may work.
    void ChooseActiveConnectionNoTest(KeepCurrent keepCurrent);
    enum class Loopback { First, Last };
    /// Less when `a` is the better one; `caller` is for the log. `Loopback::Last` is for a connection that another
    /// device will use: an address that only this machine can reach comes last.
    std::partial_ordering CompareConnections(const char* caller, const Connection& a, const Connection& b,
                                             bool preferLocal, Loopback loopback = Loopback::First) const;

    /// The plain http connection that waits for the user's permission; mostly null.
    Connection ConnectionQueuedForApproval() const { return queuedConnection_; }
    /// False when this connection is not waiting, or no longer.
    bool SetConnectionChangeApproved(const Connection& connection, bool isApproved);

    enum class TestUntil { AllAreDone, OneIsActive };
    /// Tests the connections that are worth it, the better ones first, and makes the best that works active. Returns
    /// whether there is one. Never fails.
    Async::Task<bool> TryTestConnectionsAsync(TestForce force, TestUntil until, std::stop_token token);
    /// Whether the device answers now, even if a connection was used successfully a moment ago: for callers that have
    /// just missed an answer. Fails only by cancellation.
    Async::Task<bool> IsReachableAsync(std::stop_token token);
    /// Whether the router filters the names of the device's secure local addresses.
    Async::Task<bool> IsDnsRebindingProtectionPreventingConnectionAsync();

    /// What the answer to "/" says that a server can do.
    static ConnectionCapabilities GetCapabilities(const TavuContainer& answer);

    /// A copy for another thread, with copies of its connections.
    virtual std::shared_ptr<TavuDevice> Copy() const = 0;

protected:
    /// Takes the device's name, version and more from the answer to a test.
    virtual void OnConnectionTestedAvailable(const TavuContainer& answer) = 0;

    template <class Device>
    static std::shared_ptr<TavuDevice> CopyOf(const Device& device) {
        const auto copy = std::make_shared<Device>(device);
        copy->CopyConnections();
        return copy;
    }

private:
    friend TavuConnection;  // reports its changes
    friend struct ConnectionTests;

    /// Completes when a connection has become active, maybe only after the user's permission.
    using Activation = Async::Completion<>;

    void CopyConnections();
    Connection CopyConnection(const Connection& connection);

    using Change = Async::Changes::Change;
    void TellChanged(Change& change);
    void TellActiveState(Change& change, ConnectionState previous);
    /// Takes from the answer to a test what servers and players have in common.
    void LearnFrom(const TavuContainer& answer);
    bool TryPromoteToActiveConnection(const Connection& connection, std::optional<Activation> activation = {});

    QList<Connection> connections_;
    Connection activeConnection_;
    Connection queuedConnection_;
    std::optional<Activation> queuedActivation_;
    bool isChangeWaiting_ = false;  ///< `changed` will be emitted
};

}  // namespace TavuNet
