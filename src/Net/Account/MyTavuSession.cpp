#include "MyTavuSession.h"

#include "LitePublicationClient.h"
#include "MyTavuAccountClient.h"

#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <algorithm>

namespace TavuNet {

namespace {

constexpr Log sessionLog{"TavuServerManager"};  // the account is logged as part of the server manager, which holds it
using HomeUsers = MyTavuSession::HomeUsers;

Async::Task<HomeUsers> DownloadHomeAccountsContainerAsync(QString accessToken, std::stop_token token) {
    try {
        const auto users = co_await MyTavuClientBase().GetOwnContainerAsync(accessToken, "/api/home/users", token);
        if (users->Children().empty()) throw TavuException("The home does not list any user");
        co_return users;
    } catch (const TavuHttpException&) {
        sessionLog.Failed("downloading home accounts container");
        throw;
    }
}

/// Uses the account's own token, since this user is not signed in yet.
Async::Task<HomeUsers> HomeUsersFor(MyTavuAccount account, std::stop_token token) {
    if (!account.isInHome) co_return nullptr;
    co_return co_await DownloadHomeAccountsContainerAsync(account.accessToken, token);
}

/// A user without a home counts as an administrator.
bool IsAdmin(const MyTavuAccount& account, const HomeUsers& homeUsers) {
    if (!account.isInHome) return true;
    auto users = homeUsers->Children();
    std::erase_if(users, [&](const auto& user) { return user->template Get<qint64>("id") != account.id; });
    if (users.size() != 1) throw TavuException("The home does not list its user");
    return users.front()->GetBoolean("admin");
}

bool HasSucceeded(const Async::Task<HomeUsers>& task) {
    if (!task.IsDone()) return false;
    try {
        return task.Get() != nullptr;
    } catch (const std::exception&) {
        return false;
    }
}

}  // namespace

std::stop_token MyTavuSession::BeginChoice(std::stop_token token) {
    const auto choice = choice_.Begin();
    givenUp_.emplace(std::move(token), [this] { choice_.End(); });
    return choice;
}

std::shared_ptr<void> MyTavuSession::StartChoosing() {
    const auto choosing = std::make_shared<char>();
    choosing_ = choosing;
    return choosing;
}

Async::Task<> MyTavuSession::SignInMyTavuAsync(QString userName, QString password, PinLock lock, Milliseconds timeout,
                                               std::stop_token token) {
    Invariant::Assert(!userName.isEmpty() && !password.isEmpty(), "somebody signs in");
    const auto choice = BeginChoice(std::move(token));
    return SignInAsync(MyTavuAccountClient(timeout).LoginAsync(userName, password, choice), AccountChange::SignedIn,
                       lock, choice);
}

Async::Task<> MyTavuSession::CreateMyTavuAccountAsync(QString userName, QString emailAddress, QString password,
                                                      Milliseconds timeout, std::stop_token token) {
    const auto choice = BeginChoice(std::move(token));
    return SignInAsync(MyTavuAccountClient(timeout).CreateAccountAsync(userName, emailAddress, password, choice),
                       AccountChange::Created, PinLock::Open, choice);
}

Async::Task<> MyTavuSession::SignInAsync(Async::Task<MyTavuAccount> answer, AccountChange change, PinLock lock,
                                         std::stop_token choice) {
    const auto choosing = StartChoosing();
    MyTavuAccount account = co_await answer;
    const auto homeUsers = HomeUsersFor(account, choice);
    account.isAdmin = IsAdmin(account, co_await homeUsers);
    if (lock == PinLock::Closed) account.Lock();
    SetHomeUsers(homeUsers);
    manager_.SetMyTavuAccount(account, change);
}

Async::Task<> MyTavuSession::SwitchHomeUserAsync(qint64 userId, QString pin, Milliseconds timeout,
                                                 std::stop_token token) {
    const MyTavuAccount& present = manager_.MyTavuAccount();
    Invariant::Assert(userId != MyTavuAccount::InvalidUserId && present.IsSignedIn(), "one user follows another");
    const auto choice = BeginChoice(std::move(token));
    return SwitchAsync(MyTavuAccountClient(timeout).SwitchHomeUserAsync(userId, pin, present.accessToken, choice),
                       choice);
}

Async::Task<> MyTavuSession::SwitchAsync(Async::Task<MyTavuAccount> answer, std::stop_token choice) {
    const auto choosing = StartChoosing();
    const MyTavuAccount before = manager_.MyTavuAccount();
    const auto discovery = manager_.BeginServerDiscovery();  // the new user's servers are still to be found
    MyTavuAccount account = co_await answer;
    if (account.id == before.id) {  // the same user, who has entered the PIN
        account.isAdmin = before.isAdmin;
        co_return manager_.SetMyTavuAccount(account, AccountChange::Unlocked);
    }
    const auto homeUsers = homeUsers_ && HasSucceeded(*homeUsers_) ? *homeUsers_ : HomeUsersFor(account, choice);
    account.isAdmin = IsAdmin(account, co_await homeUsers);
    SetHomeUsers(homeUsers);
    manager_.SetMyTavuAccount(account, AccountChange::Switched);
}

void MyTavuSession::SignOutMyTavu() {
    Invariant::Assert(manager_.MyTavuAccount().IsSignedIn(), "somebody is signed in");
    choice_.End();
    SetHomeUsers({});
    manager_.SetMyTavuAccount({}, AccountChange::SignedOut);
}

Async::Task<bool> MyTavuSession::RefreshAsync(Milliseconds timeout, std::stop_token account) {
    const auto turn = co_await refreshing_.Obtain(account);
    const QString accessToken = manager_.MyTavuAccount().accessToken;
    if (accessToken.isEmpty()) co_return false;

    MyTavuAccount fresh = co_await MyTavuAccountClient(timeout).GetAccountAsync(accessToken, account);
    const auto homeUsers = HomeUsersFor(fresh, account);
    fresh.isAdmin = IsAdmin(fresh, co_await homeUsers);
    SetHomeUsers(homeUsers);

    const MyTavuAccount& present = manager_.MyTavuAccount();
    if (fresh == present) co_return false;
    if (present.isLocked) fresh.Lock();  // an update must not unlock the account
    sessionLog.Crumb(TavuEventLevel::Info, "MyTavu account change detected");
    manager_.SetMyTavuAccount(fresh, AccountChange::Updated);
    co_return true;
}

Async::Task<bool> MyTavuSession::TryRefreshMyTavuAccountAsync() { return TryRefreshAsync(manager_.AccountToken()); }

Async::Task<bool> MyTavuSession::TryRefreshAsync(std::stop_token account) {
    for (const bool isFirst : {true, false}) {
        const auto refresh = RefreshAsync(Timeouts::MyTavuDefault, account);
        // Not `co_await refresh`: a new access token cancels `account`, and with it that wait.
        co_await refresh.Ended();
        try {
            co_return refresh.Get();
        } catch (const TavuHttpException& failure) {
            if (failure.statusCode != 401 && failure.statusCode != 422) co_return false;
        } catch (const std::exception&) {
            co_return false;  // the next refresh tries again
        }
        if (isFirst) co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(1), account).Ended();
    }
    emit manager_.myTavuUnauthorizedError();
    co_return false;
}

Async::Task<HomeUsers> MyTavuSession::GetHomeAccountsContainerAsync(Refresh refresh) {
    Invariant::Assert(manager_.MyTavuAccount().IsSignedIn(), "a user of the home asks");
    if (refresh == Refresh::IfNecessary && homeUsers_ && !homeUsers_->IsDone())
        return ShareHomeUsersAsync(*homeUsers_, manager_.AccountToken());
    if (refresh == Refresh::Always || !AreHomeUsersKnown()) {
        lastHomeUsers_ = SaveHomeUsers();  // they stay known when this request fails
        homeUsers_ = GetHomeUsersAsync(manager_.AccountToken());
    }
    return *homeUsers_;
}

/// Drops the users saved by the last run, too, since they may belong to another account's home.
void MyTavuSession::SetHomeUsers(std::optional<Async::Task<HomeUsers>> users) {
    homeUsers_ = std::move(users);
    lastHomeUsers_ = {};
}

HomeUsers MyTavuSession::LastHomeUsers() const {
    if (homeUsers_ && HasSucceeded(*homeUsers_)) return homeUsers_->Get();
    return lastHomeUsers_.xml.isEmpty() ? nullptr : ToContainer(lastHomeUsers_);
}

TavuContainerState MyTavuSession::SaveHomeUsers() const {
    return homeUsers_ && HasSucceeded(*homeUsers_) ? ToState(*homeUsers_->Get()) : lastHomeUsers_;
}

bool MyTavuSession::AreHomeUsersKnown() const {
    return homeUsers_ && (!homeUsers_->IsDone() || HasSucceeded(*homeUsers_));
}

/// Joins a request that is under way. When it fails, it is sent again, since the reason (such as a missing network) may
/// be gone by now; but not when the caller has waited long already.
Async::Task<HomeUsers> MyTavuSession::ShareHomeUsersAsync(Async::Task<HomeUsers> earlier, std::stop_token account) {
    const auto begin = Async::Clock::Current().Uptime();
    co_await earlier.Ended();
    Async::ThrowIfCanceled(account);
    const bool isLate = Async::Clock::Current().Uptime() - begin > Timeouts::MyTavuDefault / 2;
    if (HasSucceeded(earlier) || isLate) co_return earlier.Get();
    if (!AreHomeUsersKnown()) homeUsers_ = GetHomeUsersAsync(account);
    co_return co_await *homeUsers_;
}

Async::Task<HomeUsers> MyTavuSession::GetHomeUsersAsync(std::stop_token account) {
    try {
        co_return co_await DownloadHomeAccountsContainerAsync(manager_.MyTavuAccount().accessToken, account);
    } catch (const TavuHttpException& failure) {
        if (failure.statusCode == 401) LogExceptionIfFaulted(TryRefreshMyTavuAccountAsync());
        throw;
    }
}

Async::Task<bool> MyTavuSession::TryPublishToMyTavuAsync() { return TryPublishAsync(manager_.AccountToken()); }

Async::Task<bool> MyTavuSession::TryPublishAsync(std::stop_token account) {
    try {
        co_await LitePublicationClient().PublishAsync(manager_.MyTavuAccount().accessToken, account);
        co_return true;
    } catch (const std::exception&) {
        sessionLog.Failed("publishing to the account service");
        co_return false;
    }
}

}  // namespace TavuNet
