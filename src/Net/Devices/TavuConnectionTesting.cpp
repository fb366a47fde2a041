#include "AcceptsConnections.h"
#include "Addresses.h"
#include "ConnectionRules.h"
#include "FormerSecurity.h"
#include "NetworkBehavior.h"

#include <Async/Scope.h>
#include <Async/Together.h>
#include <Net/Http/NetworkPlace.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/InnerExceptions.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

#include <fmt/chrono.h>

#include <algorithm>

namespace TavuNet {

using namespace std::chrono_literals;

namespace {

constexpr Log connectionLog{"TavuConnection"};

bool IsRefusal(const std::exception_ptr& failure) {
    return IsOrComesOf<TavuHttpException>(failure,
                                          [](const TavuHttpException& error) { return error.statusCode == 401; });
}

ConnectionState StateAfter(const std::exception_ptr& failure, const TavuDevice* device) {
    if (IsRefusal(failure)) return ConnectionState::Unauthorized;
    // The server is present, but the router filters its host name. Without the internet no name can be resolved, so a
    // failure says nothing.
    const auto isUnknownHost = [](const HttpRequestException& error) {
        return error.code == QNetworkReply::HostNotFoundError;
    };
    return device && IsInLocalNetwork(*device) && device->isPresent && HasInternetConnectivity() &&
                   IsOrComesOf<HttpRequestException>(failure, isUnknownHost)
               ? ConnectionState::Unauthorized
               : ConnectionState::Unavailable;
}

/// Nobody may enter, or not this user.
bool IsForbiddance(const std::exception_ptr& failure) {
    return IsOrComesOf<TavuHttpException>(failure,
                                          [](const TavuHttpException& error) { return error.statusCode == 403; });
}

WrongAnswer WrongAnswerIn(const std::exception_ptr& failure, ConnectionState state) {
    if (IsRefusal(failure) || IsForbiddance(failure)) return WrongAnswer::Refused;
    if (IsOrComesOf<NoEncryptionException>(failure)) return WrongAnswer::NotEncrypting;
    const auto isInsecure = [](const HttpRequestException& error) {
        return error.code == QNetworkReply::SslHandshakeFailedError;
    };
    const bool isNameHidden = state == ConnectionState::Unauthorized;
    return isNameHidden || IsOrComesOf<HttpRequestException>(failure, isInsecure) ? WrongAnswer::Insecure
                                                                                  : WrongAnswer::None;
}

/// Whether nobody has answered a request, or only with a failure of his own, which does not tell who he is.
bool IsSilence(const std::exception_ptr& failure) {
    const auto isServersFault = [](const TavuHttpException& error) { return error.statusCode >= 500; };
    return IsOperationCanceledException(failure) || IsOrComesOf<HttpRequestException>(failure) ||
           IsOrComesOf<TimeoutException>(failure) || IsOrComesOf<TavuHttpException>(failure, isServersFault);
}

/// Whether the answer is from this device, and not from another one that has its address now.
bool IsAnswerOf(const TavuDevice& device, const TavuConnection& connection, const TavuContainer& answer) {
    const auto isOfAccount = [](const auto& other) { return other->origin == ConnectionOrigin::MyTavu; };
    if (std::ranges::any_of(device.Connections(), isOfAccount) && MayBeOfAnotherUser(connection)) return false;
    if (!dynamic_cast<const TavuPlayer*>(&device)) return answer.Get("machineIdentifier") == device.id;
    return std::ranges::any_of(answer.Children(), [&](const auto& item) {
        return item->Type() == TavuItemType::Player && item->Get("machineIdentifier") == device.id;
    });
}

/// Gives the better connections a head start.
std::chrono::milliseconds StartDelay(const TavuConnection& connection) {
    if (IsSelfServer(connection.address)) return 0ms;
    std::chrono::milliseconds delay = IsSecure(connection) ? 0ms : 1s;
    if (connection.type == TavuConnectionType::Remote) delay += 50ms;
    if (connection.type == TavuConnectionType::Relay)
        delay += connection.State() == ConnectionState::Available ? 1s : 5s;
    return delay;
}

std::chrono::milliseconds TimeoutOf(const TavuConnection& connection) {
    return connection.type == TavuConnectionType::Remote ? Timeouts::TestRemoteConnection
                                                         : Timeouts::TestLocalConnection;
}

bool HasFailed(const TavuConnection& connection) { return !IsAvailableOrUntested(connection.State()); }

/// Whether `condition` holds for a secure connection of the same server that would be preferred to `plain`. Nobody can
/// listen in on an address of this machine, and other players need to know that it works.
template <class Condition>
bool IsAnySecureOne(const TavuConnection& plain, Condition condition) {
    const auto server = std::dynamic_pointer_cast<TavuServer>(plain.Device());
    if (!server || IsSecure(plain) || IsLocalhost(plain.address)) return false;
    return std::ranges::any_of(server->Connections(), [&](const auto& other) {
        return IsSecure(*other) && other->type <= plain.type && condition(*other);
    });
}

/// The token that requests over this connection may get; empty when there is none.
QString AccessTokenFor(const TavuConnection& connection) {
    const auto device = connection.Device();
    return connection.accessToken.IsEmpty() && device ? device->GetAnyAccessToken() : connection.accessToken.Get();
}

bool MayAnswerSoon(const TavuConnection& connection) {
    return connection.State() == ConnectionState::Untested || connection.IsTesting();
}

}  // namespace

struct ConnectionTests {
    using Device = std::shared_ptr<TavuDevice>;
    using Connection = std::shared_ptr<TavuConnection>;
    using Container = TavuConnection::Container;

    /// Some routers swallow packets to addresses behind them, so a test may last until its time limit. Opens the way
    /// for the relay by then, while an answer still counts.
    static Async::Task<> CountAsFailedSoon(Connection connection, std::stop_token token) {
        co_await Async::Clock::Current().DelayAsync(3s, token);
        if (connection->State() == ConnectionState::Untested)
            connection->SetConnectionState(ConnectionState::Unavailable);
    }

    /// Old servers, and proxies that pass only some paths, do not know the first question but answer the second.
    /// Nothing when nobody is told who is there.
    static Async::Task<std::optional<QString>> AskForIdentifier(TavuClient client, std::stop_token token) {
        try {
            co_return (co_await client.GetContainerAsync("/identity", token))->Get("machineIdentifier");
        } catch (...) {
            if (IsSilence(std::current_exception())) throw;
        }
        try {
            co_return (co_await client.GetContainerAsync("/", token))->Get("machineIdentifier");
        } catch (...) {
            if (IsSilence(std::current_exception()) || IsRefusal(std::current_exception())) throw;
            if (IsForbiddance(std::current_exception())) co_return std::nullopt;
        }
        co_return QString();
    }

    /// Looks for a sign of life at a plain address that may not be used. The user can only be asked to allow plain http
    /// when the server is not asleep, and speaks it.
    static Async::Task<PortUse> FindUseOfForbidden(Connection connection, Device device, std::stop_token token) {
        using enum PortUse;
        if (JudgeUse(*device, *connection) != ConnectionUse::InsecureNotAllowed)
            co_return device->isPresent ? PlainHttp : None;
        const auto use = co_await FindPortUseAsync(connection->address, Timeouts::TestLocalConnection, token);
        // Where there is an https address, its own test knows what is wrong.
        const bool isKnownBetter = use == OnlyHttps && IsIdleFallback(*device, *connection);
        co_return isKnownBetter ? None : use;
    }

    /// Another device has the address now, so the server is looked for at its others. `connection` may be a copy.
    static void Leave(const TavuConnection& connection) {
        const auto* manager = TavuServerManager::Current();
        const Device device = manager ? manager->FindDevice(connection) : nullptr;
        const Connection known = device ? device->GetConnectionForAddress(connection.address) : nullptr;
        if (known && known->State() == ConnectionState::Available)
            known->SetConnectionState(ConnectionState::Unavailable);
    }

    static Async::Task<bool> Identify(Connection connection, std::stop_token token) {
        const auto identification = connection->identification_;
        const auto end = qScopeGuard([identification] { identification->question.reset(); });
        const std::size_t network = GetNetworkNumber();
        const auto begin = Async::Clock::Current().Uptime();
        const auto anonymous = connection->Clone();
        anonymous->identification_ = std::make_shared<TavuConnection::Identification>();  // or it would wait for itself
        const auto device = std::make_shared<TavuServer>(connection->DeviceId());         // has no token either
        anonymous->accessToken = QString();
        anonymous->SetDevice(device);
        const auto answer = co_await AskForIdentifier(TavuClient(anonymous, TimeoutOf(*connection)), token);
        identification->isRefused = !answer;
        const bool isHere = answer == device->id && network == GetNetworkNumber();
        connection->SetIdentified(isHere);
        // A slow server would feel twice as slow if almost every request had to wait for this answer first.
        const auto latency = Async::Clock::Current().Uptime() - begin;
        identification->time = identification->time.load() + std::min<std::chrono::milliseconds>(20 * latency, 1min);
        if (!isHere && network == GetNetworkNumber()) Leave(*connection);
        co_return isHere;
    }

    static Async::Task<Container> Test(Connection connection, TestForce force, std::stop_token token) {
        const auto end = qScopeGuard([connection] { connection->test_.reset(); });
        const Device device = connection->Device();
        Async::Scope test(token);
        if (device && device->hasRelay && connection->type != TavuConnectionType::Relay)
            LogExceptionIfFaulted(CountAsFailedSoon(connection, test.Token()));
        // Long enough for a server that answers securely. Others would keep the user waiting until the time limit.
        const auto isWorthWaiting = [&] {
            return IsAnySecureOne(*connection, MayAnswerSoon) && !IsForbidden(*device, *connection);
        };
        for (int seconds = 0; seconds < 3 && isWorthWaiting(); ++seconds)
            co_await Async::Clock::Current().DelayAsync(1s, token);
        // While the user is being asked about this connection, requests over it have to wait, and so would a test.
        if (device && device->ConnectionQueuedForApproval() == connection) co_return nullptr;
        if (force != TestForce::Always && connection->type == TavuConnectionType::Relay &&
            !connection->IsRelayConnectionActive()) {
            connection->SetConnectionState(ConnectionState::Untested);
            co_return nullptr;
        }
        if (device && IsForbidden(*device, *connection)) {
            const auto use = co_await FindUseOfForbidden(connection, device, token);
            if (IsForbidden(*device, *connection)) {  // the user may have allowed it meanwhile
                if (use == PortUse::PlainHttp) connection->SetConnectionState(ConnectionState::Unauthorized);
                else
                    connection->SetConnectionState(
                        ConnectionState::Unavailable, nullptr,
                        use == PortUse::OnlyHttps ? WrongAnswer::Insecure : WrongAnswer::None);
                co_return nullptr;
            }
        }

        // Others can read the access token in a test over plain http, so there is none while the server answers
        // securely.
        if (IsAnySecureOne(*connection, [](const auto& c) { return c.State() == ConnectionState::Available; })) {
            connection->SetConnectionState(ConnectionState::Untested);
            co_return nullptr;
        }
        const auto timeout = TimeoutOf(*connection);
        connectionLog.Debug("Testing connection to {0} with a timeout of {1}", connection->address,
                            GetCompensatedTimeout(timeout));
        const bool isPlayer = std::dynamic_pointer_cast<TavuPlayer>(device) != nullptr;
        Container answer;
        ConnectionState state = ConnectionState::Unavailable;
        WrongAnswer wrongAnswer{};
        const QString accessToken = AccessTokenFor(*connection);
        try {
            const bool isTokenAtRisk =
                device && !isPlayer && !ProvesRecipient(connection->address) && !accessToken.isEmpty();
            if (!isTokenAtRisk || co_await connection->IdentifyAsync(token)) {
                const TavuClient client(connection, timeout);
                answer = co_await client.GetContainerAsync(isPlayer ? "/resources" : "/", token);
                if (!device || IsAnswerOf(*device, *connection, *answer)) state = ConnectionState::Available;
                if (device && !isPlayer) connection->SetIdentified(answer->Get("machineIdentifier") == device->id);
            } else if (connection->identification_->isRefused) {
                wrongAnswer = WrongAnswer::Refused;
            }
        } catch (...) {
            if (IsOperationCanceledException(std::current_exception())) throw Async::OperationCanceled();
            state = StateAfter(std::current_exception(), device.get());
            // Where plain http has just been forbidden, the request was refused here.
            if (!device || !IsForbidden(*device, *connection))
                wrongAnswer = WrongAnswerIn(std::current_exception(), state);
        }
        // The answer was for the previous user, or for nobody, whose rights are not those of the present one.
        if (accessToken != AccessTokenFor(*connection)) {
            if (device && !device->Connections().contains(connection)) co_return nullptr;
            co_return co_await Test(connection, force, token);
        }
        if (answer && state != ConnectionState::Available) {
            connectionLog.Warning("Not marking {0} {1} connection {2} as available",
                                  connection->IsActiveConnection() ? "active" : "inactive", device->name,
                                  connection->address);
            answer = nullptr;
        }
        connection->SetConnectionState(state, answer.get(), wrongAnswer);
        const auto server = std::dynamic_pointer_cast<TavuServer>(device);
        if (answer && server && IsHttpsScheme(connection->address) && connection->type != TavuConnectionType::Relay)
            RememberThatItIsSecure(*server);
        co_return answer;
    }

    /// Waits for a task that is under way for another caller, and begins anew when that is canceled.
    template <class T, class Again>
    static Async::Task<T> Join(Async::Task<T> task, Again again, std::stop_token token) {
        const Async::Completion<> never;
        co_await Async::First(task, never.Awaited(token));
        try {
            co_return co_await task;
        } catch (const Async::OperationCanceled&) {
            Async::ThrowIfCanceled(token);
        }
        co_return co_await again();
    }

    static Async::Task<> TryTest(Connection connection, TestForce force, std::stop_token token) {
        Async::ThrowIfCanceled(token);
        if (connection->State() == ConnectionState::Available && !AreUnknown(connection->Capabilities()) &&
            connection->IsRecentlySuccessful()) {
            const bool isActive = connection->IsActiveConnection();
            connectionLog.Debug(
                "Last successful communication to {0} happened at {1}, not retesting ({2})", connection->address,
                *connection->LastSuccessfulCommunication(),
                isActive ? "connection is already the active one for device" : "will now choose active connection");
            if (const Device device = connection->Device(); device && !isActive)
                device->ChooseActiveConnectionNoTest(TavuDevice::KeepCurrent::Yes);
            co_return;
        }
        co_await connection->TestConnectionAsync(force, token).Ended();
        Async::ThrowIfCanceled(token);
    }

    /// One of several tests of a device's connections, which run at the same time.
    static Async::Task<> Compete(Connection connection, Device device, TavuDevice::Activation activation,
                                 std::stop_token token) {
        // A fallback that may not be used competes with nobody: it only shows what is wrong where https has failed.
        const auto delay = IsIdleFallback(*device, *connection) ? 0ms : StartDelay(*connection);
        if (delay > 0ms) co_await Async::Clock::Current().DelayAsync(delay, token);
        if (!device->Connections().contains(connection)) co_return;  // it was removed meanwhile
        co_await connection->TryTestConnectionAsync(TestForce::WhenWorthwhile, token);

        const bool preferLocal = GetConnectionType(GetInternetConnectionProfile()) != NetworkType::Cellular;
        const auto isBetter = [&](const Connection& one, const Connection& other) {
            return device->CompareConnections("TavuDevice.TryTestConnectionAsync", one, other, preferLocal) < 0;
        };
        if (connection->State() == ConnectionState::Available) {
            if (isBetter(connection, device->ActiveConnection()))
                device->TryPromoteToActiveConnection(connection, activation);
            if (connection->IsActiveConnection()) activation.Set();
        } else if (IsSecure(*connection)) {
            const auto connections = device->Connections();
            const auto mayWorkSecurely = [](const Connection& c) { return IsSecure(*c) && !HasFailed(*c); };
            Connection plain;
            for (const Connection& other : connections)
                if (!IsSecure(*other) && other->State() == ConnectionState::Available && isBetter(other, plain))
                    plain = other;
            if (plain && std::ranges::none_of(connections, mayWorkSecurely))
                device->TryPromoteToActiveConnection(plain);
        }
    }

    static Async::Task<> CompeteAll(std::vector<Connection> connections, Device device,
                                    TavuDevice::Activation activation, TavuDevice::TestUntil until,
                                    std::stop_token token) {
        std::vector<Async::Task<>> tests;
        for (const Connection& connection : connections)
            tests.push_back(Compete(connection, device, activation, token));
        const auto all = Async::All(std::move(tests));
        if (until == TavuDevice::TestUntil::OneIsActive) co_await Async::First(all, activation.Awaited());
        else co_await all;
    }

    static Async::Task<bool> TryTestAll(Device device, TestForce force, TavuDevice::TestUntil until,
                                        std::stop_token token) {
        const auto connections = device->Connections();
        std::vector<Connection> secure, plain;
        for (const Connection& connection : connections)
            if (force == TestForce::Always || connection->ShouldTestConnection())
                (IsSecure(*connection) ? secure : plain).push_back(connection);
        Log("TavuDevice")
            .Verbose("Testing {0} connections out of {1} for {2}", secure.size() + plain.size(), connections.size(),
                     device->name);
        if (secure.empty() && plain.empty()) co_return device->IsAvailable();

        try {
            const TavuDevice::Activation activation;
            co_await CompeteAll(secure, device, activation, until, token);
            const bool isSecureNearby = std::ranges::any_of(
                secure, [](const Connection& c) { return c->type == TavuConnectionType::Local && !HasFailed(*c); });
            // Where plain http is not allowed, only a server that cannot be reached otherwise is asked for a sign of
            // life.
            const bool isPlainWanted = AllowDowngradeToInsecureConnection(*device) || !device->IsAvailable();
            if (!isSecureNearby && !plain.empty() && isPlainWanted)
                co_await CompeteAll(plain, device, activation, until, token);
        } catch (const Async::OperationCanceled&) {  // the results so far count
        }
        const Connection queued = device->ConnectionQueuedForApproval();
        co_return device->IsAvailable() || (queued && queued->State() == ConnectionState::Available);
    }

    static Async::Task<bool> IsReachable(Device device, std::stop_token token) {
        const Connection active = device->ActiveConnection();
        if (active && co_await active->TestConnectionAsync(TestForce::Always, token)) co_return true;
        co_return co_await device->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive,
                                                           token);
    }

    static Async::Task<bool> IsNameResolved(Connection connection) {
        // Routers filter only names that public name servers resolve to local addresses. A name that contains the
        // address is not looked up at all.
        const QUrl address = connection->address;
        const bool isLookedUp = IsSecureTavuDirectHost(address) && AddressInHostName(address).isNull();
        if (connection->type != TavuConnectionType::Local || !isLookedUp || !HasInternetConnectivity()) co_return true;
        const auto found = co_await FindIpAddressesAsync(address.host(), {});
        if (found.isEmpty()) connectionLog.Verbose("No endpoint was returned for the DNS query of {0}", address.host());
        co_return !found.isEmpty();
    }

    static Async::Task<bool> IsAnyNameRefused(Device device) {
        if (!IsInLocalNetwork(*device)) co_return false;
        if (const Connection active = device->ActiveConnection())
            co_return !co_await active->IsDnsAddressResolvedCorrectlyAsync();
        for (const Connection& connection : device->Connections())
            if (connection->type != TavuConnectionType::Relay &&
                !co_await connection->IsDnsAddressResolvedCorrectlyAsync())
                co_return true;
        co_return false;
    }
};

bool TavuConnection::IsRecentlySuccessful() const {
    const auto last = LastSuccessfulCommunication();
    const auto now = Async::Clock::Current().Now();
    return last && *last <= now && now - *last < 10s;
}

bool TavuConnection::ShouldTestConnection(std::optional<bool> recentlySuccessful) const {
    if (IsTesting() || IsOnThisMachine(address)) return true;
    const auto device = Device();
    if (device && IsForbidden(*device, *this)) {
        if (state_ == ConnectionState::Available) return true;  // a test will correct that
        // Only a server that cannot be reached otherwise is asked for a sign of life.
        if (device->IsAvailable() || JudgeUse(*device, *this) != ConnectionUse::InsecureNotAllowed) return false;
    }

    const bool isRecent = recentlySuccessful.value_or(IsRecentlySuccessful());
    const auto isOlderThan = [age = StateAge()](std::chrono::milliseconds limit) { return !age || *age > limit; };
    switch (state_) {
        case ConnectionState::Available: return isOlderThan(isRecent ? 5min : 30s);
        case ConnectionState::Unavailable: return isRecent || isOlderThan(2min);
        case ConnectionState::Unauthorized: return isOlderThan(10min);
        default: return true;
    }
}

Async::Task<TavuConnection::Container> TavuConnection::TestConnectionAsync(TestForce force, std::stop_token token) {
    const auto again = [self = shared_from_this(), force, token] { return self->TestConnectionAsync(force, token); };
    if (test_) return ConnectionTests::Join(*test_, again, token);
    const auto test = ConnectionTests::Test(shared_from_this(), force, token);
    if (!test.IsDone()) test_ = test;
    return test;
}

Async::Task<> TavuConnection::TryTestConnectionAsync(TestForce force, std::stop_token token) {
    return ConnectionTests::TryTest(shared_from_this(), force, token);
}

Async::Task<bool> TavuConnection::IdentifyAsync(std::stop_token token) {
    auto& question = identification_->question;
    const auto again = [self = shared_from_this(), token] { return self->IdentifyAsync(token); };
    if (question) return ConnectionTests::Join(*question, again, token);
    const auto identify = ConnectionTests::Identify(shared_from_this(), token);
    if (!identify.IsDone()) question = identify;
    return identify;
}

Async::Task<bool> TavuConnection::IsDnsAddressResolvedCorrectlyAsync() {
    return ConnectionTests::IsNameResolved(shared_from_this());
}

Async::Task<bool> TavuDevice::TryTestConnectionsAsync(TestForce force, TestUntil until, std::stop_token token) {
    return ConnectionTests::TryTestAll(shared_from_this(), force, until, token);
}

Async::Task<bool> TavuDevice::IsReachableAsync(std::stop_token token) {
    return ConnectionTests::IsReachable(shared_from_this(), token);
}

Async::Task<bool> TavuDevice::IsDnsRebindingProtectionPreventingConnectionAsync() {
    return ConnectionTests::IsAnyNameRefused(shared_from_this());
}

}  // namespace TavuNet
