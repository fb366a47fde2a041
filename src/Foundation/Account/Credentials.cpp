#include "Credentials.h"

#include <Async/Lock.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Tracing/Log.h>
#include <Platform/Storage/SecretService.h>

namespace Tavu {

namespace {

constexpr TavuNet::Log credentialsLog{"Credentials"};
const QString resource = QStringLiteral("myTavu - tavu");

/// Orders the calls: removing the password at a sign-out has to wait until a running call has stored it.
Async::Lock& Turns() {
    static Async::Lock turns;
    return turns;
}

bool AreObsolete() { return Preferences::Current()->AreCredentialsObsolete(); }

void SetObsolete(bool areObsolete) { Preferences::Current()->AreCredentialsObsolete.Set(areObsolete); }

/// While the Secret Service is locked or cannot be reached, the password stays there, but is marked as obsolete, so
/// that it signs nobody in.
Async::Task<> RemoveFromServiceAsync() {
    SetObsolete(true);
    co_await Platform::SecretService::RemoveAsync(resource, {});
    SetObsolete(false);
}

}  // namespace

Async::Task<> Credentials::AddAsync(QString userName, QString password) {
    const auto turn = co_await Turns().Obtain();
    try {
        SetObsolete(true);  // the stored password may be that of another user
        co_await Platform::SecretService::WriteAsync(resource, userName.toUtf8() + '\0' + password.toUtf8(), {});
        SetObsolete(false);
    } catch (const std::exception&) {
        credentialsLog.Failed("adding credential {0} for resource {1} to PasswordVault", userName, resource);
    }
}

Async::Task<std::optional<Credentials>> Credentials::GetAsync() {
    const auto turn = co_await Turns().Obtain();
    try {
        if (AreObsolete()) co_await RemoveFromServiceAsync();
        const QByteArray secret = co_await Platform::SecretService::ReadAsync(resource, {});
        const auto end = secret.indexOf('\0');
        if (end < 0) co_return std::nullopt;
        co_return Credentials{QString::fromUtf8(secret.first(end)), QString::fromUtf8(secret.sliced(end + 1))};
    } catch (const std::exception&) {
        co_return std::nullopt;
    }
}

Async::Task<> Credentials::RemoveAsync() {
    SetObsolete(true);  // set at once: a Secret Service that hangs may hold the lock for longer than this process lives
    const auto turn = co_await Turns().Obtain();
    try {
        co_await RemoveFromServiceAsync();
    } catch (const std::exception&) {
        credentialsLog.Failed("finding {0} resource in PasswordVault", resource);
    }
}

}  // namespace Tavu
