#include "ServerManagerState.h"
#include "TavuServerManagerEdit.h"

#include <Net/Tracing/CrashReportHelper.h>

namespace TavuNet {

namespace {

void DescribeAccount(const MyTavuAccount& account) {
    const auto describe = [&](const QString& key, bool value) {
        const auto text = value ? QStringLiteral("True") : QStringLiteral("False");
        CrashReportHelper::SetDefaultExtraData(key, account.IsSignedIn() ? std::optional(text) : std::nullopt);
    };
    describe("Tavu Is Admin", account.isAdmin);
    describe("Tavu Is Restricted", account.isRestricted);
}

/// True also for a user whose access token could not be read after the start.
bool HasUser(const MyTavuAccount& account) {
    return account.IsSignedIn() || account.id != MyTavuAccount::InvalidUserId;
}

}  // namespace

void TavuServerManager::SetAppLifetimeCancellationToken(std::stop_token token) {
    lifetime_ = std::move(token);
    if (accountToken_.stop_requested()) accountToken_ = accountWork_.Begin();
    suspension_.emplace(lifetime_, [this] { accountWork_.End(); });
}

void TavuServerManager::SetMyTavuAccount(const TavuNet::MyTavuAccount& account, AccountChange change) {
    if (IsAnotherUser(change)) emit userLeaving();
    const bool isOther = account.id != myTavuAccount_.id;
    if (isOther || account.accessToken != myTavuAccount_.accessToken) accountToken_ = accountWork_.Begin();

    Edit edit(*this);
    const bool wasThere = HasUser(myTavuAccount_);
    if (isOther) {
        // Whether the next user may delete media, only the server can tell.
        for (const Server& server : servers_)
            server->capabilities.setFlag(ConnectionCapability::AllowMediaDeletion, false);
        PutTypedInServersAside();
    }
    myTavuAccount_ = account;
    if (wasThere && (isOther || !account.IsSignedIn())) ForgetUser(change);
    if (isOther) {
        ForgetRefusals();
        for (const Server& server : servers_) BringLibraryChoicesBack(*server);
        BringTypedInServersBack();
    }
    if (change == AccountChange::SignedIn) ForgetPrimaryServer();
    DescribeAccount(account);
    edit.Tell([this, change] { emit myTavuAccountChanged(change); });
}

/// Marks what was typed in as the leaving user's (as everybody's when nobody was signed in), and saves it until
/// somebody comes who may use it, together with what the user has chosen in the libraries of all servers.
void TavuServerManager::PutTypedInServersAside() {
    const qint64 user = myTavuAccount_.id, everybody = MyTavuAccount::InvalidUserId;
    const auto save = [this](const TavuServer& server, qint64 owner) {
        auto state = ToState(server);
        if (!state) return;
        state->connections.removeIf([&](const auto& connection) { return connection.typedInBy != owner; });
        for (auto& connection : state->connections) connection.accessToken.clear();
        if (owner == everybody) state->customProperties.clear();
        std::erase_if(serversOfAbsentUsers_,
                      [&](const auto& entry) { return entry.first == owner && entry.second.id == server.id; });
        if (!state->connections.isEmpty() || !state->customProperties.isEmpty())
            serversOfAbsentUsers_.emplace_back(owner, *state);
    };
    for (const Server& server : servers_) {
        for (const Connection& connection : server->Connections())
            if (connection->origin == ConnectionOrigin::Manual && !connection->typedInBy) connection->typedInBy = user;
        if (!myTavuAccount_.isRestricted) save(*server, everybody);  // else it was put aside before
        if (user == everybody) continue;
        save(*server, user);
        server->SetCustomProperties({});  // a server in the network stays when the user signs out
    }
}

/// A server that did not let the last user in may let this one in.
void TavuServerManager::ForgetRefusals() {
    for (const Server& server : servers_)
        for (const Connection& connection : server->Connections())
            if (connection->WrongAnswer() == WrongAnswer::Refused)
                connection->SetConnectionState(ConnectionState::Untested, nullptr, WrongAnswer::None);
}

void TavuServerManager::BringLibraryChoicesBack(TavuServer& server) const {
    for (const auto& [user, state] : serversOfAbsentUsers_)
        if (user == myTavuAccount_.id && state.id == server.id)
            for (const auto& [name, value] : state.customProperties) server.SetCustomProperty(name, value);
}

/// Signed-in users do not get what others typed in, since they may not be allowed to use it; while nobody is signed in,
/// all of it is shown. A restricted user does not get everybody's either, nor what was found in the network: such a
/// server may show everything to anybody. Until one is back who gets them, servers stay saved.
void TavuServerManager::BringTypedInServersBack() {
    const qint64 present = myTavuAccount_.id, nobody = MyTavuAccount::InvalidUserId;
    const auto isOfAnother = [&](qint64 user) {
        return present != nobody && user != present && (user != nobody || myTavuAccount_.isRestricted);
    };
    CleanServerConnections(
        [&](const TavuConnection& connection) {
            return connection.typedInBy
                       ? isOfAnother(*connection.typedInBy)
                       : myTavuAccount_.isRestricted && connection.origin == ConnectionOrigin::Discovered;
        },
        ObsoleteServers::Included);
    std::erase_if(serversOfAbsentUsers_, [&](const auto& entry) {
        const auto& [user, state] = entry;
        const Server server = isOfAnother(user) ? nullptr : ToDevice(state);
        if (!server) return false;
        for (const Connection& connection : server->Connections()) {
            const Connection merged = MergeConnection(server, connection);
            if (merged && !merged->typedInBy) merged->typedInBy = user;
        }
        return user == present || user == nobody;
    });
}

/// Servers in the network stay when the user signs out. Another user of the home, who may have fewer rights, keeps only
/// what was typed in for everybody.
void TavuServerManager::ForgetUser(AccountChange change) {
    UserSession::End();  // first of all, so that those who still hold a connection have no token any more
    const auto forgetSuccess = [](const auto& devices) {
        for (const auto& device : devices)
            for (const Connection& connection : device->Connections()) connection->ForgetLastSuccessfulCommunication();
    };
    forgetSuccess(servers_);
    forgetSuccess(players_);

    const Server primary = primaryServer_;
    const bool isSwitch = change == AccountChange::Switched;
    CleanServerConnections(
        [&](const TavuConnection& connection) {
            return isSwitch ? connection.typedInBy != MyTavuAccount::InvalidUserId
                            : connection.origin == ConnectionOrigin::MyTavu;
        },
        ObsoleteServers::Included);
    CleanPlayerConnections(
        [](const TavuConnection& connection) { return connection.origin == ConnectionOrigin::MyTavu; });
    // A family mostly watches from one server, which will be found again.
    if (isSwitch && primaryServer_ != primary)
        SetPrimaryServer(nullptr, PrimaryServerChangeReason::Fallback, "switched to another user of the home");
}

/// The user may have better servers after signing in. Among equals, the previous one is preferred.
void TavuServerManager::ForgetPrimaryServer() {
    primaryServerIdBeforeSignIn_ = PrimaryServerId();
    storedPrimaryServerId_.clear();
    SetPrimaryServer(nullptr, PrimaryServerChangeReason::Fallback, "signed in to the account service");
}

/// False when another user has signed in, so that the saved state is of no use.
bool TavuServerManager::RestoreAccount(TavuNet::MyTavuAccount account) {
    if (myTavuAccount_.IsSignedIn()) return account.id == myTavuAccount_.id;  // signed in before the file was read
    account.OnDeserialized();
    if (account.IsSignedIn() && account.id <= 0) account = {};
    myTavuAccount_ = account;
    accountToken_ = accountWork_.Begin();
    DescribeAccount(account);
    if (!HasUser(account)) return true;
    Edit edit(*this);
    edit.Tell([this] { emit myTavuAccountChanged(AccountChange::Restored); });
    return true;
}

void TavuServerManager::LockMyTavuAccount() {
    auto account = myTavuAccount_;
    account.Lock();
    if (account.isLocked != myTavuAccount_.isLocked)
        SetMyTavuAccount(account, account.isLocked ? AccountChange::Locked : AccountChange::Unlocked);
}

bool TavuServerManager::TryUnlockMyTavuAccount(const QString& pin) {
    return TryUnlockMyTavuAccountWithPinHash(myTavuAccount_.HashPin(pin));
}

bool TavuServerManager::TryUnlockMyTavuAccountWithPinHash(const QString& hash) {
    auto account = myTavuAccount_;
    if (!account.TryUnlockMyTavuAccountWithPinHash(hash)) return false;
    if (myTavuAccount_.isLocked) SetMyTavuAccount(account, AccountChange::Unlocked);
    return true;
}

}  // namespace TavuNet
