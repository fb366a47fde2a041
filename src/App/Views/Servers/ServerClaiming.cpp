#include "ServerClaiming.h"

#include <Net/Devices/ConnectionRules.h>
#include <Net/Tracing/Log.h>

#include <QDateTime>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log claimingLog{"ServerClaimingPopupDataSource"};  // the tag by which people find these lines in the log

// Kept with the server, which forgets them once it is signed in (see `TavuServer::ClaimReminderNs`).
constexpr auto daysKey = "ClaimReminder:DaysToNextClaim";
constexpr auto previousKey = "ClaimReminder:PreviousClaim";
constexpr auto dateFormat = "MM/dd/yyyy";
constexpr auto timeFormat = "HH:mm:ss";

QDateTime Now() {
    const auto now = std::chrono::floor<std::chrono::seconds>(Async::Clock::Current().Now().time_since_epoch());
    return QDateTime::fromSecsSinceEpoch(now.count(), Qt::UTC);
}

int DaysToNextClaim(const TavuServer& server) { return server.CustomProperties().Get<int>(daysKey); }

int GetDaysTillNextReminder(int days) {
    for (const int next : {7, 30, 60, 90})
        if (days < next) return next;
    return 180;
}

bool IsPutOff(const TavuServer& server) {
    const QString previous = server.CustomProperties().Get(previousKey);
    const QDateTime time(QDate::fromString(previous.section(' ', 0, 0), dateFormat),
                         QTime::fromString(previous.section(' ', 1), timeFormat), Qt::UTC);
    return time.isValid() && Now() <= time.addDays(DaysToNextClaim(server));
}

bool AllowsClaiming(const TavuServer& server) {
    return server.IsLocal() && !server.IsSecondary() && IsSupported(server, ConnectionCapability::MyTavu) &&
           server.IsVersionOrGreater(ServerKnowledge::ClaimingVersion);
}

}  // namespace

Async::Task<bool> CanClaimServerAsync(std::shared_ptr<TavuServer> server, std::stop_token token) {
    const auto& account = TavuServerManager::Current()->MyTavuAccount();
    if (!account.IsSignedIn() || account.isRestricted) {
        claimingLog.Debug("This user cannot claim server {0}", server->name);
        co_return false;
    }
    auto connection = server->ActiveConnection();
    if (connection && connection->State() == ConnectionState::Untested)
        co_await server->TryTestConnectionsAsync(TestForce::WhenWorthwhile, TavuDevice::TestUntil::OneIsActive, token);
    if (connection && connection->IsTesting())
        co_await connection->TestConnectionAsync(TestForce::WhenWorthwhile, token).Ended();
    if (!AllowsClaiming(*server)) {
        claimingLog.Debug("Server {0} cannot be claimed: it doesn't allow claiming", server->name);
        co_return false;
    }
    co_return server->IsAvailable() && !IsSupported(*server, ConnectionCapability::IsSignedIntoMyTavu) &&
        !IsPutOff(*server);
}

void PutOffClaiming(TavuServer& server) {
    const int days = GetDaysTillNextReminder(DaysToNextClaim(server));
    PropertyContainer properties = server.CustomProperties();
    properties.Set(previousKey, Now().toString(QString(dateFormat) + ' ' + timeFormat));
    properties.Set(daysKey, days);
    server.SetCustomProperties(properties);
}

}  // namespace Tavu
