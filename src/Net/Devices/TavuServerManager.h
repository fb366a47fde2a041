#pragma once

#include "KnownDevices.h"
#include "PrimaryServerRule.h"

#include <Async/Scope.h>
#include <Platform/Desktop/Announcer.h>
#include <Platform/Process/ProcessWide.h>

namespace TavuNet {

class MyTavuSession;
class TavuItem;
struct TavuServerManagerState;
struct TavuServerState;

enum class PrimaryServerChangeReason { Invalid = 0, Startup = 1, Picker = 2, Fallback = 3 };

/// What happened to the signed-in account.
enum class AccountChange {
    Restored,  ///< from the last run
    SignedIn,
    Created,  ///< and signed in
    SignedOut,
    Switched,  ///< to another user of the home
    Updated,   ///< its details
    Locked,
    Unlocked,
};
constexpr bool IsAnotherUser(AccountChange change) {
    return change >= AccountChange::SignedIn && change <= AccountChange::Switched;
}

/// The one who changes what is known of servers, players and the account. Main thread only.
///
/// Its signals come when a change is over, in order and one at a time: a change that a listener makes is told when
/// everybody has heard of the one before. By then those who make requests already see it, on whatever thread.
class TavuServerManager : public QObject,
                          public KnownDevices,
                          public Platform::Announcer,
                          public Platform::ProcessWide<TavuServerManager> {
    Q_OBJECT
public:
    using Device = std::shared_ptr<TavuDevice>;
    using Server = std::shared_ptr<TavuServer>;
    using Player = std::shared_ptr<TavuPlayer>;
    using Connection = std::shared_ptr<TavuConnection>;
    using Condition = std::function<bool(const TavuConnection&)>;

    static inline const QVersionNumber MinimumServerVersion{0, 9, 8, 14};

    /// Programs without a window work with what the one with the window has found, and with servers that only they
    /// know.
    enum class Process { Main, Background };

    explicit TavuServerManager(Process process = Process::Main);
    ~TavuServerManager() override;

    /// What was published last, a copy that nobody changes; without a manager nothing is known. Any thread.
    static std::shared_ptr<const KnownDevices> Published();
    /// Another one after each publication, for those who keep what they have looked up. Any thread.
    static std::uint32_t PublicationNumber();
    /// Shows the present state to everyone who makes requests. Only for whoever has changed a member of a device or
    /// connection: all functions, here and there, do it themselves.
    void Publish() const;

    /// As long as the application is at work. Later the primary server stays, and nothing is tested.
    void SetAppLifetimeCancellationToken(std::stop_token token);
    std::stop_token AppLifetimeCancellationToken() const { return lifetime_; }

    // The signed-in account. See `MyTavuSession` for whatever the account service has to say to it.

    MyTavuSession& Session() const { return *session_; }
    /// When this is another user, nothing stays of what only the one before could reach, and no token of his.
    void SetMyTavuAccount(const TavuNet::MyTavuAccount& account, AccountChange change = AccountChange::Updated);
    /// For work in the name of the signed-in user. Stops when that is another one, or he has a new access token, and
    /// when the application is suspended.
    std::stop_token AccountToken() const { return accountToken_; }

    /// Asks for the PIN from now on, when the user has one.
    void LockMyTavuAccount();
    /// True when the account is open afterwards. Needs no network. Fails with a `std::invalid_argument` for what cannot
    /// be a PIN.
    bool TryUnlockMyTavuAccount(const QString& pin);
    bool TryUnlockMyTavuAccountWithPinHash(const QString& hash);

    // What is remembered from run to run. `Restore` is for the start, before anybody listens.

    TavuServerManagerState GetPersistenceState() const;
    void Restore(const TavuServerManagerState& state);

    // Devices.

    /// Makes many changes one: requests see all of them, and then everybody is told.
    void ChangeTogether(const std::function<void()>& changes);

    /// Takes the place of the one with the same identifier, also as the primary server.
    void AddServer(const Server& server);
    void AddPlayer(const Player& player);
    void RemoveServer(const Server& server);
    void RemovePlayer(const Player& player);
    /// For when our own server has begun to listen, or has ceased to.
    void UpdateSelfServer();

    /// Removes all connections that are `obsolete`, and the devices that have none left.
    void CleanServerConnections(const Condition& obsolete, ObsoleteServers oldServers = ObsoleteServers::LeftOut);
    void CleanPlayerConnections(const Condition& obsolete);

    // Connections. Whoever learns of one hands it to `MergeConnection`, which finds out whether it is news.

    /// `device` says whose connection it is, and may be new itself. Returns the connection to go on with, which is
    /// another one when that address was known; null for those that are of no use.
    Connection MergeConnection(const Device& device, const Connection& connection);
    /// A player that a server lists: `<Server name="Den" machineIdentifier="…" address="10.0.0.7" port="32433"/>`.
    Connection MergePlayer(const TavuItem& element, const QString& originServerId);
    void AddConnection(const Connection& connection, const Device& device);
    void RemoveConnection(const Connection& connection);
    /// To be called for a merged connection that was new, by whoever found it in the network or the account.
    void NotifyConnectionDiscovered(const Connection& connection);

    // How often the local network was searched. A connection knows which search found it last.

    qint64 ServerDiscoverySequenceNumber() const { return serverDiscoverySequenceNumber_; }
    qint64 PlayerDiscoverySequenceNumber() const { return playerDiscoverySequenceNumber_; }
    void EndServerSearch() { ++serverDiscoverySequenceNumber_; }
    void EndPlayerSearch() { ++playerDiscoverySequenceNumber_; }

    /// Somebody looks for servers, so those who miss one may wait for `serverDiscoveryStopped`.
    bool IsDiscoveringServers() const { return !discovery_.expired(); }
    /// It goes on until the last who called this lets go.
    [[nodiscard]] std::shared_ptr<void> BeginServerDiscovery();

    // The primary server: the one whose libraries the user sees first.

    bool CanBePrimaryServer(const TavuServer& server) const;
    /// False when the server cannot be it. Null leaves the application without one, which remembers the last.
    bool SetPrimaryServer(const Server& server, PrimaryServerChangeReason reason = PrimaryServerChangeReason::Picker,
                          const QString& reasonText = QStringLiteral("the user's choice"));
    /// Until the server that was lost is back.
    void RevertToSelfServer();
    /// For whoever has looked for servers. Between searches the user's choice comes back by itself.
    void SelectBestPrimaryServer(ServerSearch search = ServerSearch::Over);
    /// The one of the user's choice, also while another one stands in for it. Null while it is not known.
    Server ChosenServer() const { return FindServer(storedPrimaryServerId_); }
    bool IsPrimaryServerStandIn() const { return primaryServer_ && primaryServer_->id != storedPrimaryServerId_; }
    /// Null unless only the user's consent to plain http keeps him from seeing a server.
    Server ServerThatNeedsConsent() const;
    /// The user does not give it, so another server takes the place of this one. Holds until the next start.
    void DeclineInsecureServer(const QString& id);
    /// Whether the user is on a page that he would lose with the primary server.
    void SetPageOpen(bool isOpen);

    // The primary server can be reached over plain http only, and the user has to allow that.

    void SetConnectionChangeApproved(const Connection& connection, bool isApproved);

signals:
    void deviceAdded(const std::shared_ptr<TavuNet::TavuDevice>& device);
    void deviceRemoved(const std::shared_ptr<TavuNet::TavuDevice>& device);

    void connectionDiscovered(const std::shared_ptr<TavuNet::TavuConnection>& connection);

    /// Either connection may be null.
    void activeConnectionChanged(const std::shared_ptr<TavuNet::TavuDevice>& device,
                                 const std::shared_ptr<TavuNet::TavuConnection>& activated,
                                 const std::shared_ptr<TavuNet::TavuConnection>& deactivated);
    void activeConnectionStateChanged(const std::shared_ptr<TavuNet::TavuDevice>& device,
                                      const std::shared_ptr<TavuNet::TavuConnection>& connection,
                                      TavuNet::ConnectionState previousState, TavuNet::ConnectionState newState);

    void primaryServerChanged(const std::shared_ptr<TavuNet::TavuServer>& previous,
                              TavuNet::PrimaryServerChangeReason reason);
    /// Comes before the change: it is the last chance to say something in the name of who was here.
    void userLeaving();
    void myTavuAccountChanged(TavuNet::AccountChange change);
    /// The account service refuses the access token of the signed-in user.
    void myTavuUnauthorizedError();

    void serverDiscoveryStarted();
    void serverDiscoveryStopped();

    /// The user's answer goes to `SetConnectionChangeApproved`.
    void connectionChangeApprovalRequested(const std::shared_ptr<TavuNet::TavuConnection>& connection);

    /// `GetPersistenceState` has something new. Comes after the signals that say what.
    void stateChanged();

private:
    class Edit;

    bool RestoreAccount(TavuNet::MyTavuAccount account);
    void PutTypedInServersAside();
    void BringTypedInServersBack();
    void ForgetUser(AccountChange change);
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
    std::vector<std::pair<qint64, TavuServerState>> serversOfAbsentUsers_;  ///< that they typed in
    QString primaryServerIdBeforeSignIn_;
    bool isPageOpen_ = false;
    qint64 serverDiscoverySequenceNumber_ = 0;
    qint64 playerDiscoverySequenceNumber_ = 0;
    int edits_ = 0;
    bool isEdited_ = false;
    QString declinedServerId_;  ///< the user does not allow plain http there
};

}  // namespace TavuNet
