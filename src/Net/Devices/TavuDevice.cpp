#include "TavuDevice.h"

#include "Addresses.h"
#include "ConnectionRules.h"

#include <Net/Model/TavuContainer.h>
#include <Net/Tools/VersionParser.h>
#include <Net/Tracing/Log.h>

#include <algorithm>

namespace TavuNet {

namespace {

constexpr Log deviceLog{"TavuDevice"};

template <class Condition>
std::shared_ptr<TavuConnection> FirstOf(const QList<std::shared_ptr<TavuConnection>>& connections,
                                        Condition condition) {
    const auto found = std::ranges::find_if(connections, condition);
    return found == connections.end() ? nullptr : *found;
}

bool IsPrimary(const TavuDevice& device) { return TavuServerManager::Current()->PrimaryServerId() == device.id; }

ConnectionState StateOf(const std::shared_ptr<TavuConnection>& connection) {
    return connection ? connection->State() : ConnectionState::Unavailable;
}

}  // namespace

void TavuDevice::AddOrReplaceConnection(const Connection& connection) {
    connection->SetDevice(shared_from_this());
    Change change(deviceChanges);
    const Connection known = FirstOf(connections_, [&](const Connection& other) {
        return other->address == connection->address ||
               (connection->type == TavuConnectionType::Relay && other->type == TavuConnectionType::Relay &&
                !other->IsRelayConnectionActive());
    });
    if (known) connections_[connections_.indexOf(known)] = connection;
    else connections_.append(connection);
    TellChanged(change);
    if (!activeConnection_ || known == activeConnection_) TrySetActiveConnection(connection);
}

void TavuDevice::RemoveConnection(const Connection& connection) {
    Change change(deviceChanges);
    connections_.removeOne(connection);
    TellChanged(change);
    const bool isWaiting = SetConnectionChangeApproved(connection, false);
    if (isWaiting || connection == activeConnection_) ChooseActiveConnectionNoTest(KeepCurrent::No);
}

TavuDevice::Connection TavuDevice::GetConnectionForAddress(const QUrl& address) const {
    const auto portOf = [](const QUrl& url) { return url.port(IsHttpsScheme(url) ? 443 : 80); };
    return FirstOf(connections_, [&](const Connection& connection) {
        return connection->address.host() == address.host() && portOf(connection->address) == portOf(address);
    });
}

QString TavuDevice::GetAnyAccessToken() const {
    const auto connection = FirstOf(connections_, [](const Connection& c) { return !c->accessToken.IsEmpty(); });
    return connection ? connection->accessToken.Get() : QString();
}

bool TavuDevice::IsAvailable() const { return StateOf(activeConnection_) == ConnectionState::Available; }
bool TavuDevice::IsUnavailable() const { return !IsAvailableOrUntested(StateOf(activeConnection_)); }
bool TavuDevice::IsLocal() const { return !activeConnection_ || activeConnection_->type == TavuConnectionType::Local; }

void TavuDevice::ChooseActiveConnectionNoTest(KeepCurrent keepCurrent) {
    const bool keepsCurrent = keepCurrent == KeepCurrent::Yes && connections_.contains(activeConnection_);
    const bool preferLocal = PrefersLocalConnections(*this);
    Connection best = keepsCurrent ? activeConnection_ : nullptr;
    for (const Connection& connection : connections_)
        if (CompareConnections("TavuDevice.ChooseActiveConnectionNoTest", connection, best, preferLocal) < 0)
            best = connection;
    if (keepsCurrent && !IsAvailableOrUntested(StateOf(best))) return;
    TryPromoteToActiveConnection(best);
}

/// Asks the user before the primary server changes to plain http although it has https addresses.
bool TavuDevice::TryPromoteToActiveConnection(const Connection& connection, std::optional<Activation> activation) {
    if (connection == activeConnection_) return true;
    const auto isHttps = [](const Connection& c) { return IsHttpsScheme(c->address); };
    if (!connection || IsSecure(*connection) || !IsPrimary(*this) || std::ranges::none_of(connections_, isHttps))
        return TrySetActiveConnection(connection);

    const bool doesPlainHttpWork = std::ranges::any_of(
        connections_, [&](const Connection& c) { return !isHttps(c) && c->State() == ConnectionState::Available; });
    if (!doesPlainHttpWork && connections_.contains(activeConnection_)) return false;
    if (connection == queuedConnection_) return false;

    Change change(deviceChanges);
    queuedConnection_ = connection;
    queuedActivation_ = std::move(activation);
    TellChanged(change);
    change.Tell([self = shared_from_this(), connection] { emit self->connectionChangeApprovalRequested(connection); });
    return false;
}

bool TavuDevice::SetConnectionChangeApproved(const Connection& connection, bool isApproved) {
    if (!connection || connection != queuedConnection_) return false;
    Change change(deviceChanges);
    queuedConnection_ = nullptr;
    const auto activation = std::exchange(queuedActivation_, std::nullopt);
    TellChanged(change);
    if (isApproved && TrySetActiveConnection(connection) && activation) activation->Set();
    return true;
}

bool TavuDevice::TrySetActiveConnection(const Connection& connection) {
    const Connection previous = activeConnection_;
    if (connection == previous) return true;
    const auto text = [](const Connection& c) { return c ? c->ToString() : QStringLiteral("null"); };
    if (connection && !connections_.contains(connection)) {
        deviceLog.Debug("Not activating {0} connection since it is not known to the device (probably recently pruned?)",
                        text(connection));
        return false;
    }
    deviceLog.Debug("Setting {0} as active connection for device {1} (was {2})", text(connection), ToString(),
                    text(previous));

    Change change(deviceChanges);
    activeConnection_ = connection;
    TellChanged(change);
    change.Tell([self = shared_from_this(), connection, previous] {
        emit self->activeConnectionChanged(connection, previous);
    });
    if (StateOf(previous) != StateOf(connection)) TellActiveState(change, StateOf(previous));
    return true;
}

void TavuDevice::TellActiveState(Change& change, ConnectionState previous) {
    change.Tell(
        [self = shared_from_this(), connection = activeConnection_, previous, now = StateOf(activeConnection_)] {
            emit self->activeConnectionStateChanged(connection, previous, now);
        });
}

void TavuDevice::TellChanged(Change& change) {
    if (std::exchange(isChangeWaiting_, true)) return;
    change.Tell([self = shared_from_this()] {
        self->isChangeWaiting_ = false;
        emit self->changed();
    });
}

void TavuDevice::LearnFrom(const TavuContainer& answer) {
    capabilities = GetCapabilities(answer);
    if (const QString answered = answer.Get("product"); !answered.isEmpty()) product = answered;
    else if (product.isEmpty() && !dynamic_cast<const TavuPlayer*>(this) &&
             !IsSupported(*this, ConnectionCapability::Secondary))
        product = "Tavu Media Server";  // the first versions did not send it
}

ConnectionCapabilities TavuDevice::GetCapabilities(const TavuContainer& answer) {
    using enum ConnectionCapability;
    static constexpr std::pair<const char*, ConnectionCapability> flags[] = {
        {"transcoderAudio", AudioTranscoder},
        {"transcoderVideo", VideoTranscoder},
        {"transcoderVideoRemuxOnly", RemuxOnlyVideoTranscoder},
        {"transcoderPhoto", PhotoTranscoder},
        {"transcoderSubtitles", SubtitlesTranscoder},
        {"allowMediaDeletion", AllowMediaDeletion},
        {"multiuser", Multiuser},
        {"myTavu", MyTavu},
        {"allowCameraUpload", AllowCameraUpload},
        {"photoAutoTag", PhotoAutoTag},
    };
    ConnectionCapabilities capabilities;
    for (const auto& [name, capability] : flags) capabilities.setFlag(capability, answer.GetBoolean(name));
    capabilities.setFlag(Secondary, answer.Find("serverClass") == "secondary");
    capabilities.setFlag(IsSignedIntoMyTavu, answer.Find("myTavuSigninState") == "ok");
    capabilities.setFlag(StreamingDecision, answer.Get<int>("streamingBrainVersion") > 0);

    const bool isSecondary = capabilities.testFlag(Secondary);
    // Older servers do not mention their transcoders; all of them can convert photos.
    if (!answer.Has("transcoderPhoto") && !isSecondary) {
        const auto version = VersionParser::TryParse(answer.Get("version"));
        capabilities.setFlag(PhotoTranscoder, !version || *version < QVersionNumber(0, 9, 13));
    }
    const bool deniesChannels = !answer.Get("allowChannelAccess").isEmpty() && !answer.GetBoolean("allowChannelAccess");
    capabilities.setFlag(Channels, !isSecondary && !deniesChannels);
    capabilities.setFlag(Hubs, std::ranges::any_of(answer.Children(), [](const auto& item) {
                             return item->Type() == TavuItemType::Directory && item->Find("key") == "hubs";
                         }));
    return capabilities;
}

void TavuDevice::CopyConnections() {
    isChangeWaiting_ = false;
    queuedActivation_.reset();
    // A connection that was removed can still be active while the user is being asked about the next one.
    if (activeConnection_ && !connections_.contains(activeConnection_))
        activeConnection_ = CopyConnection(activeConnection_);
    for (auto& connection : connections_) {
        const auto copy = CopyConnection(connection);
        if (activeConnection_ == connection) activeConnection_ = copy;
        if (queuedConnection_ == connection) queuedConnection_ = copy;
        connection = copy;
    }
}

TavuDevice::Connection TavuDevice::CopyConnection(const Connection& connection) {
    const auto copy = std::make_shared<TavuConnection>(*connection);
    copy->SetDevice(shared_from_this());
    return copy;
}

}  // namespace TavuNet
