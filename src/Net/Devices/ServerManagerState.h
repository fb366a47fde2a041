#pragma once

#include <Net/Account/MyTavuAccount.h>
#include <Net/Devices/TavuPlayer.h>
#include <Net/Devices/TavuServer.h>
#include <Net/Model/SavedItems.h>
#include <Net/Storage/SavedVersion.h>

#include <QList>

/// What the server manager remembers from run to run, as it stands in "ServerManagerState.xml". Plain values, which
/// other threads may write and read.
namespace TavuNet {

/// The states of tests are not kept: what worked yesterday has to be tried again.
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
    TavuContainerState homeUsers;  ///< for a start at which the account service is silent
    TavuNet::MyTavuAccount myTavuAccount;
    qint64 playerDiscoverySequenceNumber = 0;
    QList<TavuPlayerState> players;
    qint64 serverDiscoverySequenceNumber = 0;
    QList<TavuServerState> servers;
    /// What users of the home typed in, by their id, until they are back.
    std::vector<std::pair<qint64, TavuServerState>> serversOfAbsentUsers;
    QString storedPrimaryServerId;

    void Members(Saved& saved);
};

// None when there is no way to the device that would still be there tomorrow: relays are made anew each time.
std::optional<TavuServerState> ToState(const TavuServer& server);
std::optional<TavuPlayerState> ToState(const TavuPlayer& player);

// Null when no way is left.
std::shared_ptr<TavuServer> ToDevice(const TavuServerState& state);
std::shared_ptr<TavuPlayer> ToDevice(const TavuPlayerState& state);

}  // namespace TavuNet
