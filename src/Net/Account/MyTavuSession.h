#pragma once

#include "MyTavuAccount.h"

#include <Async/Lock.h>
#include <Async/Object.h>
#include <Async/Scope.h>
#include <Net/Model/SavedItems.h>
#include <Net/Services/Timeouts.h>

namespace TavuNet {

class TavuServerManager;
enum class AccountChange;

/// Signs users in and out: requests the account from the service and makes it the server manager's current one. Main
/// thread only.
///
/// The service may take long, and the user may choose something else meanwhile. So the account changes only after the
/// service's last answer, and then all at once; answers for a user who has signed out since are dropped; and each
/// choice of the user (to sign in, to switch, to sign out) cancels the one before.
class MyTavuSession : public Async::Object {
public:
    using Milliseconds = std::chrono::milliseconds;
    using HomeUsers = std::shared_ptr<TavuContainer>;

    /// The manager owns the session.
    explicit MyTavuSession(TavuServerManager& manager) : manager_(manager) {}

    // The following fail with a `TavuException` whose message can be shown; the account is unchanged then.

    /// Whether a user who has a PIN must enter it after signing in. At the start the password comes from the desktop's
    /// keyring, and another person may be using the device.
    enum class PinLock { Open, Closed };
    Async::Task<> SignInMyTavuAsync(QString userName, QString password, PinLock lock, Milliseconds timeout,
                                    std::stop_token token = {});
    Async::Task<> CreateMyTavuAccountAsync(QString userName, QString emailAddress, QString password,
                                           Milliseconds timeout, std::stop_token token = {});
    /// The service checks `pin`, which is null for a user without one.
    Async::Task<> SwitchHomeUserAsync(qint64 userId, QString pin, Milliseconds timeout, std::stop_token token = {});
    void SignOutMyTavu();
    /// A sign-in or switch is waiting for the service; another one would cancel it.
    bool IsChoosing() const { return !choosing_.expired(); }

    /// Updates the signed-in user's details. False when nothing has changed, and when the request fails. Also to be
    /// called when the service has refused the access token elsewhere. Only this and a refused switch of the home user
    /// raise `myTavuUnauthorizedError`, which signs out, and both ask twice: the service may err for a moment.
    Async::Task<bool> TryRefreshMyTavuAccountAsync();

    /// The users of the home, each with "id", "title", "admin" and more; cached until somebody signs in or out.
    enum class Refresh { IfNecessary, Always };
    Async::Task<HomeUsers> GetHomeAccountsContainerAsync(Refresh refresh);
    /// The service's last answer, maybe from an earlier run. Null when there has been none.
    HomeUsers LastHomeUsers() const;
    TavuContainerState SaveHomeUsers() const;
    void RestoreHomeUsers(TavuContainerState users) { lastHomeUsers_ = std::move(users); }

    /// Tells the service where this device listens. Logs a failure and returns false.
    Async::Task<bool> TryPublishToMyTavuAsync();

private:
    std::stop_token BeginChoice(std::stop_token token);
    std::shared_ptr<void> StartChoosing();
    Async::Task<> SignInAsync(Async::Task<MyTavuAccount> answer, AccountChange change, PinLock lock,
                              std::stop_token choice);
    Async::Task<> SwitchAsync(Async::Task<MyTavuAccount> answer, std::stop_token choice);
    Async::Task<bool> RefreshAsync(Milliseconds timeout, std::stop_token account);
    Async::Task<bool> TryRefreshAsync(std::stop_token account);
    Async::Task<bool> TryPublishAsync(std::stop_token account);
    void SetHomeUsers(std::optional<Async::Task<HomeUsers>> users);
    /// True also while they are being requested.
    bool AreHomeUsersKnown() const;
    Async::Task<HomeUsers> ShareHomeUsersAsync(Async::Task<HomeUsers> earlier, std::stop_token account);
    Async::Task<HomeUsers> GetHomeUsersAsync(std::stop_token account);

    TavuServerManager& manager_;
    Async::Latest choice_{Token()};
    std::weak_ptr<void> choosing_;  ///< expires when the sign-in or switch has ended
    std::optional<std::stop_callback<std::function<void()>>> givenUp_;
    Async::Lock refreshing_;  ///< makes refreshes run one after the other, so that no old answer replaces a newer one
    std::optional<Async::Task<HomeUsers>> homeUsers_;
    TavuContainerState lastHomeUsers_;  ///< as saved by the last run
};

}  // namespace TavuNet
