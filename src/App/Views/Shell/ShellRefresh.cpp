#include "ShellRefresh.h"

#include <App/Pages/Navigation/PageFrame.h>
#include <App/Views/Account/HomeUserSelection.h>
#include <Async/Together.h>
#include <Core/Application/AppCore.h>
#include <Core/Session/SuspensionManager.h>
#include <Foundation/Account/AccountFollower.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/Relays.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto logTag = "TavuShellDataSource";  // what these lines are found by

/// Pages that were left so recently are up to date.
constexpr std::chrono::minutes freshness{5};

std::stop_token Lifetime() { return AppLifetimeStatus::Current()->CancellationToken(); }

bool IsAtHome() {
    const auto* page = PageNavigation::Current();
    return page && page->Kind() == NavigationPage::Home;
}

void GoHome() {
    if (auto* page = PageNavigation::Current())
        LogExceptionIfFaulted(page->NavigateSafelyAsync(NavigationPage::Home, {}));
}

/// Null while the user is on another page.
IHomeContent* HomeOnShow() {
    const auto* page = PageNavigation::Current();
    return page ? dynamic_cast<IHomeContent*>(page->UntypedDataSource()) : nullptr;
}

/// Another one may stand in for it since it was away. The user is not called back from its pages, though.
void ReturnToChosenServer(TavuServerManager& manager) {
    if (IsAtHome() && manager.PrimaryServer() && manager.PrimaryServer()->IsAvailable())
        manager.SelectBestPrimaryServer();
}

}  // namespace

QString ShellRefresh::PageStateName() const { return QString::fromLatin1(EnumName(pageState_)); }

void ShellRefresh::Follow(Async::Scope& scope) {
    primaryServerId_ = manager_.PrimaryServerId();
    const auto refresh = [this](PageRefreshReason reason) { LogExceptionIfFaulted(RefreshStateAsync(reason)); };
    QObject* context = scope.Context();
    connect(&manager_, &TavuServerManager::primaryServerChanged, context, [this, refresh](const Server& previous) {
        const QString before = std::exchange(primaryServerId_, manager_.PrimaryServerId());
        if (!manager_.PrimaryServer()) return;
        if (primaryServerId_ != before) refresh(PageRefreshReason::PrimaryServerSwitch);
        else if (!previous) refresh(PageRefreshReason::FullRefresh);  // it has been found again
    });
    connect(&manager_, &TavuServerManager::serverDiscoveryStarted, context, [this] { UpdateShellPageState(); });
    connect(&manager_, &TavuServerManager::serverDiscoveryStopped, context, [this] { UpdateShellPageState(); });
    connect(&manager_, &TavuServerManager::activeConnectionStateChanged, context, [this](const auto& device) {
        if (device->IsAvailable()) ReturnToChosenServer(manager_);
        if (device->id != primaryServerId_) return;
        if (IsAtHome()) UpdateShellPageState();
        if (device->IsAvailable()) OnServerAvailable();
    });
    connect(servers_.get(), &ServerChoice::primaryServerChanged, context, [this] { UpdateShellPageState(); });
    connect(menu_.get(), &NavBarSectionsDataSource::sectionsChanged, context, [this] { UpdateShellPageState(); });
    connect(&manager_, &TavuServerManager::myTavuAccountChanged, context, [this](AccountChange change) {
        if (IsAnotherUser(change)) ForgetUser();
    });
    const auto refreshOwnLibrary = [this] {  // which has what was taken along
        if (const auto server = manager_.PrimaryServer(); server && server->IsSelf())
            LogExceptionIfFaulted(menu_->RefreshStateAsync(Token()));
    };
    if (const auto* runs = SyncOperationManager::Current())
        connect(runs, &SyncOperationManager::idle, context, refreshOwnLibrary);
    connect(SyncStorage::Current(), &SyncStorage::changeEnded, context, refreshOwnLibrary);
    const auto* events = EventManager::Current();
    const auto& preferences = *Preferences::Current();
    connect(events, &EventManager::preferenceChanged, context, [this, &preferences](const QString& name) {
        if (name == preferences.CameraUploadServerUuid.key || name == preferences.CameraUploadSectionId.key)
            ShowLibraryOfCameraUpload();
    });
    const auto switchAccount = [refresh] { refresh(PageRefreshReason::AccountSwitch); };
    // Queued: `ForgetUser` hears of it later, and would take away what the refresh is loading.
    connect(events, &EventManager::myTavuSignIn, context, switchAccount, Qt::QueuedConnection);
    connect(events, &EventManager::myTavuAccountSwitched, context, switchAccount, Qt::QueuedConnection);
    connect(events, &EventManager::myTavuSignOut, context, switchAccount, Qt::QueuedConnection);
}

/// At once: the refresh waits for servers first, and the next user is looking already.
void ShellRefresh::ForgetUser() {
    const auto* page = dynamic_cast<PageBase*>(PageNavigation::Current());
    if (page && page->Frame()) page->Frame()->BeginAnew();
    menu_->RemoveSections();
    if (auto* home = HomeOnShow()) home->Clear();
}

/// The settings or the first upload, which may run in a process of its own, have just made it.
void ShellRefresh::ShowLibraryOfCameraUpload() {
    const auto& preferences = *Preferences::Current();
    const QString section = preferences.CameraUploadSectionId();
    const bool isHere = !section.isEmpty() && preferences.CameraUploadServerUuid() == manager_.PrimaryServerId();
    if (isHere && !menu_->HasSection(section)) LogExceptionIfFaulted(menu_->RefreshStateAsync(Token()));
}

void ShellRefresh::OnServerAvailable() {
    const auto* home = HomeOnShow();
    const bool isHomeEmpty = home && home->IsEmpty() && refreshState_ == PageRefreshState::Loaded;
    if (std::exchange(isServerMissed_, false) || isHomeEmpty)
        LogExceptionIfFaulted(RefreshStateAsync(PageRefreshReason::FullRefresh));
}

/// Who is signed in may have a secure way there.
bool ShellRefresh::IsConsentNeeded() const {
    return !manager_.PrimaryServer() && !manager_.MyTavuAccount().IsSignedIn() && servers_->ClosedServer();
}

/// For who was offline at the start. Anybody may sit there by now.
Async::Task<> ShellRefresh::SignInSilentlyAsync(std::stop_token) {
    if (co_await AccountFollower::Current()->SignInFromCredentialsAsync() && !HomeUserSelection::Current()->IsAsking())
        co_await HomeUserSelection::Current()->SelectHomeUserAccountAsync(HomeUserSelection::Initiative::Application);
}

/// Once `news` of them is there; the account's refresh brings some, too.
template <class News>
Async::Task<> ShellRefresh::ShowUsersAsync(Async::Task<News> news) {
    try {
        co_await news;
        co_await users_->InitializeAsync();
    } catch (const std::exception& failure) {
        if (IsOperationCanceledException(std::current_exception())) co_return;
        TavuTrace::Warning("[{0}] - {1} refreshing home user accounts: {2}", logTag,
                           GetInnerExceptionChainText(std::current_exception()), failure.what());
    }
}

// The state of it all.

void ShellRefresh::SetRefreshState(PageRefreshState state) {
    refreshState_ = state;
    UpdateShellPageState();
}

void ShellRefresh::UpdateShellPageState() {
    const auto server = manager_.PrimaryServer();
    const auto state = [&] {
        if (isSearching_ && server && !server->IsAvailable()) return ShellPageState::NoConnection;
        switch (refreshState_) {
            case PageRefreshState::Invalid: return ShellPageState::NotLoaded;
            case PageRefreshState::Loading: return ShellPageState::Loading;
            case PageRefreshState::Refreshing: return ShellPageState::Refreshing;
            case PageRefreshState::Loaded: break;
        }
        const bool isSearchOver = server || !manager_.IsDiscoveringServers() || IsConsentNeeded();
        const bool isMissing = !server || !server->IsAvailable();
        if (isSearchOver && isInitialConnectionTestDone_ && isMissing) return ShellPageState::NoConnection;
        // This device stands in for a server, and the menu leads nowhere.
        const bool isEmpty = server && server->IsSelf() && menu_->Libraries().Entries().IsEmpty();
        return isEmpty ? ShellPageState::NoContent : ShellPageState::Normal;
    }();
    // Who watches or listens need not hear of this, except that a refresh which began before is over.
    const auto* page = PageNavigation::Current();
    const bool isOver = pageState_ < ShellPageState::Normal && refreshState_ == PageRefreshState::Loaded;
    if (page && page->IsMediaPlayerPage() && !isOver) return;
    if (SetProperty(pageState_, state, &ShellRefresh::pageStateChanged)) {
        TavuTrace::Verbose("[{0}] - Page state changed to {1}", "TavuShell", EnumName(state));
        const bool isStuck = state == ShellPageState::NoConnection;
        userWait_ = isStuck && AppCore::Current() ? AppCore::Current()->WaitForUser() : nullptr;
    }
    if (state == ShellPageState::Normal || state == ShellPageState::NoContent)
        LogExceptionIfFaulted(NotifyShellContentLoadedAsync(Token()));
}

Async::Task<> ShellRefresh::NotifyShellContentLoadedAsync(std::stop_token token) {
    const auto isLaunching = [] { return AppCore::Current() && AppCore::Current()->IsLaunching(); };
    if (!isLaunching()) co_return;
    co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(1), token);
    if (isLaunching()) AppCore::Current()->NotifyShellContentLoaded();  // it may have ended meanwhile
}

// Loading.

Async::Task<> ShellRefresh::RefreshStateAsync(PageRefreshReason reason) {
    TavuTrace::Debug("[{0}] - RefreshStateAsync({1}) invoked...", logTag, EnumName(reason));
    ++runs_;
    // At once: when the runs before this one are over, the user may have gone on from there.
    const bool isNewHome =
        reason == PageRefreshReason::AccountSwitch || reason == PageRefreshReason::PrimaryServerSwitch;
    if (isNewHome && !IsAtHome() && pendingRefreshReason_ != PageRefreshReason::PageLoad) {
        TavuTrace::Debug("[{0}] - RefreshStateAsync({1}) - Forcing navigation to home page", logTag, EnumName(reason));
        GoHome();
    }
    return RefreshAsync(reason, Lifetime());
}

Async::Task<> ShellRefresh::EndOfRunsAsync(std::stop_token token) {
    for (int last = -1; last != runs_;) {
        last = runs_;
        co_await refreshing_.Obtain(token);
    }
}

Async::Task<> ShellRefresh::RefreshAsync(PageRefreshReason reason, std::stop_token lifetime) {
    using enum PageRefreshReason;
    auto turn = co_await refreshing_.Obtain(lifetime);
    TavuTrace::Debug("[{0}] - RefreshStateAsync({1}) executing...", logTag, EnumName(reason));
    if (pendingRefreshReason_ == PageLoad) {
        TavuTrace::Debug("[{0}] - RefreshStateAsync({1}) - Replacing refresh reason with pending refresh reason '{2}'",
                         logTag, EnumName(reason), EnumName(pendingRefreshReason_));
        reason = std::exchange(pendingRefreshReason_, None);
    }
    const auto log = [reason](const char* step) {
        TavuTrace::Debug("[{0}] - RefreshStateAsync({1}) - {2}", logTag, EnumName(reason), step);
    };
    isHomeDue_ = true;
    isServerMissed_ = false;

    const Server before = manager_.PrimaryServer();
    const bool isWholeAccount = reason == PageLoad || reason == FullRefresh || reason == AccountSwitch;
    const bool willBeSuperseded = reason == PageLoad && !before;
    const auto isReachable = [this] { return manager_.PrimaryServer() && manager_.PrimaryServer()->IsAvailable(); };
    const auto setSearching = [this](bool isSearching) {
        SetProperty(isSearching_, isSearching, &ShellRefresh::isSearchingChanged);
    };
    const bool isKnownMissing = isInitialConnectionTestDone_ && !isReachable();
    setSearching(isKnownMissing);
    SetRefreshState(reason == FullRefresh || reason == AccountSwitch ? PageRefreshState::Refreshing
                                                                     : PageRefreshState::Loading);
    const auto finish = [this, isReachable, setSearching] {
        isHomeDue_ = false;
        isServerMissed_ = !isReachable();
        setSearching(false);
        menu_->Libraries().SetFetching(false);
        SetRefreshState(PageRefreshState::Loaded);
    };
    // The machine may fall asleep in the middle. What is missing then comes when it is awake.
    auto interruption = qScopeGuard([this, finish, lifetime] {
        finish();
        isCutShort_ = lifetime.stop_requested();
        if (!Lifetime().stop_requested()) OnAppResumed();  // that is over already
    });

    // Both ask the network, so they do it at the same time.
    std::vector<Async::Task<bool>> questions;
    if (before && !std::exchange(isInitialConnectionTestDone_, true)) {
        log("doing initial connection testing on primary server...");
        questions.push_back(
            before->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, lifetime));
    }
    isInitialConnectionTestDone_ = true;
    if (isWholeAccount) log("refreshing account information from the account service...");
    if (reason == PageLoad || reason == FullRefresh) {
        if (manager_.MyTavuAccount().IsSignedIn()) {
            questions.push_back(manager_.Session().TryRefreshMyTavuAccountAsync());
            LogExceptionIfFaulted(ShowUsersAsync(questions.back()));
        } else {
            LogExceptionIfFaulted(SignInSilentlyAsync(Token()));
        }
    } else if (reason == AccountSwitch && users_->IsInHome()) {
        LogExceptionIfFaulted(
            ShowUsersAsync(manager_.Session().GetHomeAccountsContainerAsync(MyTavuSession::Refresh::Always)));
    }
    if (reason == AccountSwitch || reason == PrimaryServerSwitch) menu_->RemoveSections();
    for (const auto& question : questions) co_await question.Ended();
    setSearching(!isReachable());
    UpdateShellPageState();

    // The search may be one that began earlier, and has tried this server before it was back.
    if (before && isKnownMissing)
        LogExceptionIfFaulted(AwaitAndIgnoreCancellation(
            before->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, lifetime)));
    std::optional<Async::Task<>> search;
    if (isWholeAccount && !isReachable()) {
        log("refreshing devices since primary server is not available...");
        search = servers_->RefreshDevicesAsync();
    }
    if (!isReachable() && manager_.IsDiscoveringServers()) {
        log("already discovering servers. Waiting until one becomes available...");
        co_await WaitForServerAsync(lifetime);
    }
    if (!isReachable() && !IsConsentNeeded() && search) {
        log("refreshing devices at second attempt since primary server is not available...");
        co_await *search;
    }

    const Server server = manager_.PrimaryServer();
    if (server && IsNewRelayConnectionRequiredFor(*server))
        co_await servers_->ActivateRelayConnectionAsync(server, lifetime);
    if (willBeSuperseded && server) {
        log("Setting pending refresh reason");
        pendingRefreshReason_ = reason;  // the refresh for the new server, which waits already, does it all
        setSearching(false);
        interruption.dismiss();
        co_return;
    }

    const bool wasReachable = isReachable();
    co_await RefreshPageStateAsync(reason);
    log("Refreshing nav bar sections");
    menu_->Libraries().SetFetching(true);
    const auto menu = menu_->RefreshStateAsync(lifetime);
    co_await menu.Ended();
    interruption.dismiss();
    finish();
    if (!wasReachable && isReachable()) LogExceptionIfFaulted(RefreshStateAsync(FullRefresh));  // it has just come back
    if (reason == FullRefresh && !search) {
        turn.reset();  // the next user's shelves need not wait for that
        log("refreshing devices at third attempt since we hadn't refreshed yet...");
        co_await servers_->RefreshDevicesAsync();
    }
}

/// Until there is a server, or no better one is to be expected.
Async::Task<> ShellRefresh::WaitForServerAsync(std::stop_token lifetime) {
    const Async::Completion<> news;
    const QObject context;
    const auto isFirstFound = [this] {
        const auto isThere = [](const Server& server) { return !server->IsSelf() && server->IsAvailable(); };
        return manager_.PrimaryServerId().isEmpty() && std::ranges::any_of(manager_.AllServers(), isThere);
    };
    const auto look = [this, isFirstFound, news] {
        const auto server = manager_.PrimaryServer();
        if ((server && server->IsAvailable()) || isFirstFound() || IsConsentNeeded() ||
            !manager_.IsDiscoveringServers())
            news.Set();
    };
    connect(servers_.get(), &ServerChoice::primaryServerChanged, &context, look);
    connect(&manager_, &TavuServerManager::primaryServerChanged, &context, look);
    connect(&manager_, &TavuServerManager::activeConnectionStateChanged, &context, look);
    connect(&manager_, &TavuServerManager::serverDiscoveryStopped, &context, look);
    look();  // what happened before we listened
    co_await news.Awaited(lifetime);
    if (!isFirstFound()) co_return;
    co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(1), lifetime);  // a better one answers by then
    if (isFirstFound()) manager_.SelectBestPrimaryServer();
}

Async::Task<> ShellRefresh::RefreshPageStateAsync(PageRefreshReason reason) {
    isHomeDue_ = false;
    auto* home = HomeOnShow();
    isHomeMissed_ = !home;
    if (home) co_await AwaitAndIgnoreCancellation(home->RefreshStateAsync(reason));
}

/// While no run does that, home loads what it lacks since the user was elsewhere, or had no connection.
void ShellRefresh::OnPageChanged() {
    ReturnToChosenServer(manager_);
    if (IsAtHome()) UpdateShellPageState();
    auto* home = HomeOnShow();
    if (!home || isHomeDue_) return;
    if (std::exchange(isHomeMissed_, false) || home->IsEmpty() || pageState_ != ShellPageState::Normal)
        LogExceptionIfFaulted(home->RefreshStateAsync(PageRefreshReason::FullRefresh));
}

void ShellRefresh::OnResumedState() {
    const QDateTime left = SuspensionManager::Current()->sessionState.timeStamp;
    const bool isOld = left.msecsTo(QDateTime::currentDateTimeUtc()) > std::chrono::milliseconds(freshness).count();
    if (isOld || !menu_->HasSections()) {
        refreshState_ = PageRefreshState::Loaded;  // the pages have their data; fresh ones follow
        return LogExceptionIfFaulted(RefreshStateAsync(PageRefreshReason::FullRefresh));
    }
    isHomeDue_ = false;
    SetRefreshState(PageRefreshState::Loaded);
    ShowLibraryOfCameraUpload();
    LogExceptionIfFaulted(users_->InitializeAsync());
}

void ShellRefresh::OnAppResumed() {
    if (std::exchange(isCutShort_, false)) LogExceptionIfFaulted(RefreshStateAsync(PageRefreshReason::PageLoad));
}

}  // namespace Tavu
