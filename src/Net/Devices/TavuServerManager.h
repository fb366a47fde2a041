#pragma once

#include "KnownDevices.h"
#include "PrimaryServerRule.h"

#include <Async/Scope.h>
#include <Platform/Process/ProcessWide.h>

namespace TavuNet {

class MyTavuSession;
class TavuItem;
struct TavuServerManagerState;
struct TavuServerState;

enum class PrimaryServerChangeReason {
    Invalid = 0,
    Startup = 1,  ///< the server of the last run, or the chosen one is back after another stood in
    Picker = 2,
    Fallback = 3
};

/// What happened to the signed-in account.
enum class AccountChange {
    Restored,  ///< from the last run
    SignedIn,
    Created,  ///< and signed in
    SignedOut,
    Switched,  ///< to another user of the home
    Updated,   ///< other details of the same user
    Locked,
    Unlocked,
};
constexpr bool IsAnotherUser(AccountChange change) {
    return change >= AccountChange::SignedIn && change <= AccountChange::Switched;
}

/// Holds the known servers, players and the account, and makes all changes to them. Main thread only.
///
/// Its signals are sent when a change is complete, in order and one at a time: a change that a listener makes is
/// signalled after all listeners have heard of the one before. By then, requests on all threads see the new state.
class TavuServerManager : public QObject, public KnownDevices, public Platform::ProcessWide<TavuServerManager> {
    Q_OBJECT
public:
    using Device = std::shared_ptr<TavuDevice>;
    using Server = std::shared_ptr<TavuServer>;
    using Player = std::shared_ptr<TavuPlayer>;
    using Connection = std::shared_ptr<TavuConnection>;
    using Condition = std::function<bool(const TavuConnection&)>;

    static inline const QVersionNumber MinimumServerVersion{0, 9, 8, 14};

    /// Programs without a window work with the devices that the one with the window has found, and with servers that
    /// only they know.
    enum class Process { Main, Background };

    explicit TavuServerManager(Process process = Process::Main);
    ~TavuServerManager() override;

    /// The copy that was published last, which nobody changes; empty without a manager. Any thread.
    static std::shared_ptr<const KnownDevices> Published();
    /// Changes with each publication, for those who cache what they have looked up. Any thread.
    static std::uint32_t PublicationNumber();
    /// Makes the present state visible to requests on all threads. Call it only after changing a member of a device or
    /// connection directly: all functions, here and there, publish by themselves.
    void Publish() const;

    /// The token stops when the application is suspended. From then on the primary server stays, and nothing is tested.
    void SetAppLifetimeCancellationToken(std::stop_token token);
    std::stop_token AppLifetimeCancellationToken() const { return lifetime_; }

    // The signed-in account. `MyTavuSession` requests it from the account service.

    MyTavuSession& Session() const { return *session_; }
    /// When this is another user, removes all that only the previous one could use, and every token of theirs.
    void SetMyTavuAccount(const TavuNet::MyTavuAccount& account, AccountChange change = AccountChange::Updated);
    /// For work in the name of the signed-in user. Stops when another user signs in, when the access token changes, and
    /// when the application is suspended.
    std::stop_token AccountToken() const { return accountToken_; }

    /// Requires the PIN from now on, when the user has one.
    void LockMyTavuAccount();
    /// True when the account is unlocked afterwards. Works offline. Fails with a `std::invalid_argument` for a text
    /// that cannot be a PIN.
    bool TryUnlockMyTavuAccount(const QString& pin);
    bool TryUnlockMyTavuAccountWithPinHash(const QString& hash);

    // The state that is saved from run to run. `Restore` is for the start, before any listener is connected.

    TavuServerManagerState GetPersistenceState() const;
    void Restore(const TavuServerManagerState& state);

    // Devices.

    /// Combines several changes: requests see them all at once, and the signals are sent after the last.
    void ChangeTogether(const std::function<void()>& changes);

    /// Replaces the server with the same identifier, also as the primary server.
    void AddServer(const Server& server);
    void AddPlayer(const Player& player);
    void RemoveServer(const Server& server);
    void RemovePlayer(const Player& player);
    /// To be called when our own server has begun to listen, or has ceased to.
    void UpdateSelfServer();

    /// Removes all connections for which `obsolete` is true, and the devices that have none left.
    void CleanServerConnections(const Condition& obsolete, ObsoleteServers oldServers = ObsoleteServers::LeftOut);
    void CleanPlayerConnections(const Condition& obsolete);

    // Connections. Every connection that is found goes to `MergeConnection`, which finds out whether it is new.

    /// `device` is the connection's device, and may be new itself. Returns the connection to go on with, which is
    /// another one when that address was known; null for an address that is of no use.
    Connection MergeConnection(const Device& device, const Connection& connection);
    /// A player that a server lists: `<Server name="Den" machineIdentifier="…" address="10.0.0.7" port="32433"/>`.
    Connection MergePlayer(const TavuItem& element, const QString& originServerId);
    void AddConnection(const Connection& connection, const Device& device);
    void RemoveConnection(const Connection& connection);
    /// To be called for a merged connection that was new and was found in the network or the account.
    void NotifyConnectionDiscovered(const Connection& connection);
    /// To be called when the account service has listed the user's devices, or has failed to.
    void NotifyAccountListChanged();

    // How often the local network was searched. A connection knows which search found it last.

    qint64 ServerDiscoverySequenceNumber() const { return serverDiscoverySequenceNumber_; }
    qint64 PlayerDiscoverySequenceNumber() const { return playerDiscoverySequenceNumber_; }
    void EndServerSearch() { ++serverDiscoverySequenceNumber_; }
    void EndPlayerSearch() { ++playerDiscoverySequenceNumber_; }

    /// A search for servers is under way. It ends with `serverDiscoveryStopped`.
    bool IsDiscoveringServers() const { return !discovery_.expired(); }
    /// The search counts as under way until all callers have released the result.
    [[nodiscard]] std::shared_ptr<void> BeginServerDiscovery();

    // The primary server: the one whose libraries the user sees first.

    bool CanBePrimaryServer(const TavuServer& server) const;
    /// False when the server cannot be the primary one. With null there is none, and the last one is remembered.
    bool SetPrimaryServer(const Server& server, PrimaryServerChangeReason reason = PrimaryServerChangeReason::Picker,
                          const QString& reasonText = QStringLiteral("the user's choice"));
    /// Uses this application's own server until the lost one is back.
    void RevertToSelfServer();
    /// To be called after a search for servers. Between searches, the user's choice is restored by itself.
    void SelectBestPrimaryServer(ServerSearch search = ServerSearch::Over);
    /// The server that the user has chosen, also while another one stands in for it. Null while it is not known.
    Server ChosenServer() const { return FindServer(storedPrimaryServerId_); }
    bool IsPrimaryServerStandIn() const { return primaryServer_ && primaryServer_->id != storedPrimaryServerId_; }
    /// The server that the user would see after allowing plain http; null when there is none.
    Server ServerThatNeedsConsent() const;
    /// The user does not allow plain http for this server, so another one takes its place. Holds until the next start.
    void DeclineInsecureServer(const QString& id);
    /// Whether the user is on a page that would close if the primary server changed.
    void SetPageOpen(bool isOpen);

    // The user's answer when the primary server can be reached over plain http only.

    void SetConnectionChangeApproved(const Connection& connection, bool isApproved);

signals:
    void deviceAdded(const std::shared_ptr<TavuNet::TavuDevice>& device);
    void deviceRemoved(const std::shared_ptr<TavuNet::TavuDevice>& device);

    void connectionDiscovered(const std::shared_ptr<TavuNet::TavuConnection>& connection);
    /// The account service has listed the user's devices, of which there may be none, or has failed to.
    void accountListChanged();

    /// Either connection may be null.
    void activeConnectionChanged(const std::shared_ptr<TavuNet::TavuDevice>& device,
                                 const std::shared_ptr<TavuNet::TavuConnection>& activated,
                                 const std::shared_ptr<TavuNet::TavuConnection>& deactivated);
    void activeConnectionStateChanged(const std::shared_ptr<TavuNet::TavuDevice>& device,
                                      const std::shared_ptr<TavuNet::TavuConnection>& connection,
                                      TavuNet::ConnectionState previousState, TavuNet::ConnectionState newState);

    void primaryServerChanged(const std::shared_ptr<TavuNet::TavuServer>& previous,
                              TavuNet::PrimaryServerChangeReason reason);
    /// Sent before the change, as the last chance to send something in the name of the previous user.
    void userLeaving();
    void myTavuAccountChanged(TavuNet::AccountChange change);
    /// The account service refuses the access token of the signed-in user.
    void myTavuUnauthorizedError();

    void serverDiscoveryStarted();
    void serverDiscoveryStopped();

    /// The user's answer goes to `SetConnectionChangeApproved`.
    void connectionChangeApprovalRequested(const std::shared_ptr<TavuNet::TavuConnection>& connection);

    /// `GetPersistenceState` returns something new. Sent after the signals that say what has changed.
    void stateChanged();

private:
    class Edit;

    bool RestoreAccount(TavuNet::MyTavuAccount account);
    void PutTypedInServersAside();
    void BringTypedInServersBack();
    /// Restores what the present user has chosen in the server's libraries before leaving.
    void BringLibraryChoicesBack(TavuServer& server) const;
    void ForgetUser(AccountChange change);
    void ForgetRefusals();
    void ForgetPrimaryServer();

    template <class Kind>
    void AddDevice(QList<std::shared_ptr<Kind>>& devices, const std::shared_ptr<Kind>& device);
    template <class Kind>
    std::shared_ptr<Kind> TakeDevice(QList<std::shared_ptr<Kind>>& devices, const QString& id);
    template <class Kind>
    QList<std::shared_ptr<Kind>> CleanDeviceConnections(const QList<std::shared_ptr<Kind>>& devices,
                                                        const Condition& obsolete);
    void Follow(TavuDevice& device);
    void OnActiveConnectionStateChanged(const Device& device, const Connection& connection, ConnectionState previous,
                                        ConnectionState now);
    void RequestConnectionChangeApproval(const Connection& connection);

    Connection MergeWithNewDevice(const Device& device, const Connection& connection);
    Connection MergeWithKnownDevice(const Device& device, const Connection& connection, const Device& known);
    void RemoveOtherPlayersAt(const TavuConnection& connection);
    bool RemoveOtherDiscoveredConnections(const Connection& connection, const Device& known);
    void UpdateConnection(const TavuDevice& device, const Connection& connection, const Connection& known);
    void TestAgain(const Connection& connection);

    ServerSearch PresentSearch() const;
    PrimaryServerFacts PrimaryServerFactsAt(ServerSearch search) const;
    bool ReviewPrimaryServer(ServerSearch search);

    const Process process_;
    std::stop_token lifetime_;
    std::optional<std::stop_callback<std::function<void()>>> suspension_;
    Async::Latest accountWork_{{}};
    std::stop_token accountToken_ = accountWork_.Begin();
    const std::shared_ptr<MyTavuSession> session_;
    std::weak_ptr<void> discovery_;
    std::vector<std::pair<qint64, TavuServerState>> serversOfAbsentUsers_;  ///< typed in, or with choices
    QString primaryServerIdBeforeSignIn_;
    bool isPageOpen_ = false;
    bool isFirstToAnswer_ = false;  ///< nobody chose the stored primary server: it was found first
    qint64 serverDiscoverySequenceNumber_ = 0;
    qint64 playerDiscoverySequenceNumber_ = 0;
    int edits_ = 0;
    bool isEdited_ = false;
    QString declinedServerId_;  ///< the user does not allow plain http there
};

}  // namespace TavuNet
