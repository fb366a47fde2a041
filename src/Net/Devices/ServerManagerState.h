#pragma once

#include <Net/Account/MyTavuAccount.h>
#include <Net/Devices/TavuPlayer.h>
#include <Net/Devices/TavuServer.h>
#include <Net/Model/SavedItems.h>
#include <Net/Storage/SavedVersion.h>

#include <QList>

/// What the server manager remembers from run to run, in the file "ServerManagerState.xml". Plain values, which other
/// threads may write and read.
namespace TavuNet {

/// The results of tests are not saved: what worked yesterday has to be tested again.
struct TavuConnectionState {
    QString accessToken;
    QString address;
    ConnectionCapabilities capabilities;  ///< those of the device, in files of early versions
    qint64 discoverySequenceNumber = 0;
    ConnectionOrigin origin = ConnectionOrigin::Manual;
    QString originMediaServerId;
    ConnectionOwnership ownership = ConnectionOwnership::Unknown;
    TavuConnectionType type = TavuConnectionType::Local;
    std::optional<qint64> typedInBy;

    void Members(Saved& saved);
};

struct TavuDeviceState {
    ConnectionCapabilities capabilities = ConnectionCapability::Unknown;
    QList<TavuConnectionState> connections;
    bool hasRelay = false;
    QString id;
    bool isOnOurNetwork = false;
    QString name;
    bool presence = false;
    QString product;
    QString version;

    void Members(Saved& saved);
};

struct TavuServerState : TavuDeviceState {
    QList<std::pair<QString, QString>> customProperties;
    bool isHttpsRequired = false;
    QList<LibrarySectionInfo> librarySectionInfo;
    QString ownerId;
    QString platform;
    QStringList secureDomains;
    QString sourceTitle;

    void Members(Saved& saved);
};

struct TavuPlayerState : TavuDeviceState {
    QString contentType;
    PlayerProtocolCapabilities playerCapabilities;
    QString protocol;
    std::optional<SavedValues::Version> protocolVersion;

    void Members(Saved& saved);
};

struct TavuServerManagerState {
    TavuContainerState homeUsers;               ///< used when the account service does not answer at the start
    std::optional<bool> isPrimaryServerChosen;  ///< false when it was only found first
    TavuNet::MyTavuAccount myTavuAccount;
    qint64 playerDiscoverySequenceNumber = 0;
    QList<TavuPlayerState> players;
    qint64 serverDiscoverySequenceNumber = 0;
    QList<TavuServerState> servers;
    /// Servers that users of the home typed in who are not signed in now, by user id.
    std::vector<std::pair<qint64, TavuServerState>> serversOfAbsentUsers;
    QString storedPrimaryServerId;

    void Members(Saved& saved);
};

// None when the device has no connection worth saving: relays are new each time.
std::optional<TavuServerState> ToState(const TavuServer& server);
std::optional<TavuPlayerState> ToState(const TavuPlayer& player);

// Null when none of the saved connections can be used.
std::shared_ptr<TavuServer> ToDevice(const TavuServerState& state);
std::shared_ptr<TavuPlayer> ToDevice(const TavuPlayerState& state);

}  // namespace TavuNet
