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

/// Who is signed in is what the server manager says; this asks the account service for it. Main thread only.
///
/// The service takes its time, and meanwhile the user may want something else. So nothing changes before its last
/// answer is there, and then all at once; what was asked for somebody who is not signed in any more is dropped; and of
/// the user's own choices (to sign in, to switch, to sign out) the newest ends the one before.
class MyTavuSession : public Async::Object {
public:
    using Milliseconds = std::chrono::milliseconds;
    using HomeUsers = std::shared_ptr<TavuContainer>;

    /// The manager has it, and lives longer.
    explicit MyTavuSession(TavuServerManager& manager) : manager_(manager) {}

    // These fail with a `TavuException` that can be shown, and then nothing has changed.

    /// What a user with a PIN finds: at the start the password comes from the desktop, and anybody may sit there.
    enum class PinLock { Open, Closed };
    Async::Task<> SignInMyTavuAsync(QString userName, QString password, PinLock lock, Milliseconds timeout,
                                    std::stop_token token = {});
    Async::Task<> CreateMyTavuAccountAsync(QString userName, QString emailAddress, QString password,
                                           Milliseconds timeout, std::stop_token token = {});
    /// The service checks the PIN; null for a user without one.
    Async::Task<> SwitchHomeUserAsync(qint64 userId, QString pin, Milliseconds timeout, std::stop_token token = {});
    void SignOutMyTavu();
    /// One of these waits for its answer, which another one would end.
    bool IsChoosing() const { return !choosing_.expired(); }

    /// Whether the service knows something new of the signed-in user; false also when nobody could say.
    Async::Task<bool> TryRefreshMyTavuAccountAsync();

    /// The users of the home, each with "id", "title", "admin" and more; they are kept until somebody signs in or out.
    enum class Refresh { IfNecessary, Always };
    Async::Task<HomeUsers> GetHomeAccountsContainerAsync(Refresh refresh);
    /// As the service named them last, maybe in an earlier run. Null when it never did.
    HomeUsers LastHomeUsers() const;
    TavuContainerState SaveHomeUsers() const;
    void RestoreHomeUsers(TavuContainerState users) { lastHomeUsers_ = std::move(users); }

    /// Tells the service where this device listens. What goes wrong is logged.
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
    /// Or on their way.
    bool AreHomeUsersKnown() const;
    Async::Task<HomeUsers> ShareHomeUsersAsync(Async::Task<HomeUsers> earlier, std::stop_token account);
    Async::Task<HomeUsers> GetHomeUsersAsync(std::stop_token account);

    TavuServerManager& manager_;
    Async::Latest choice_{Token()};
    std::weak_ptr<void> choosing_;  ///< lives as long as the choice is on its way
    std::optional<std::stop_callback<std::function<void()>>> givenUp_;
    Async::Lock refreshing_;  ///< one after the other, so that no old answer undoes a new one
    std::optional<Async::Task<HomeUsers>> homeUsers_;
    TavuContainerState lastHomeUsers_;  ///< of the last run
};

}  // namespace TavuNet
