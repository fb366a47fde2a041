#include "SignInMyTavuPopup.h"

#include <Foundation/Account/Credentials.h>
#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Foundation/Requests/Timeouts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

Async::Task<> SignInMyTavuPopup::SendAsync() {
    auto& manager = *TavuServerManager::Current();
    const QString username = username_.trimmed(), password = password_;
    if (manager.MyTavuAccount().IsSignedIn()) manager.Session().SignOutMyTavu();
    // An answer that comes after the machine has slept would open the account to whoever woke it.
    co_await manager.Session().SignInMyTavuAsync(username, password, MyTavuSession::PinLock::Open,
                                                 Timeouts::SignInMyTavuAccount,
                                                 AppLifetimeStatus::Current()->CancellationToken());
    LogExceptionIfFaulted(Credentials::AddAsync(username, password));  // signing in does not depend on it
}

}  // namespace Tavu
