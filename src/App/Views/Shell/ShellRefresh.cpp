#include "ShellRefresh.h"

#include <App/Pages/Navigation/PageFrame.h>
#include <App/Popups/Toast.h>
#include <App/Views/Account/HomeUserSelection.h>
#include <Async/Together.h>
#include <Core/Application/AppCore.h>
#include <Core/Session/SuspensionManager.h>
#include <Foundation/Account/AccountFollower.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/AwaitedServer.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/Relays.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QScopeGuard>

#include <algorithm>
#include <cstdlib>

namespace Tavu {

using namespace TavuNet;

namespace {

using Server = std::shared_ptr<TavuServer>;

constexpr Log logLog{"TavuShellDataSource"};  // the tag under which people look for these lines

/// After an absence that is shorter than this, the account, the servers and the menu are up to date.
constexpr std::chrono::minutes freshness{5};

void LogStep(PageRefreshReason reason, const char* step) {
    logLog.Debug("RefreshStateAsync({0}) - {1}", EnumName(reason), step);
}

std::stop_token Lifetime() { return AppLifetimeStatus::Current()->CancellationToken(); }

bool IsAtHome() {
    const auto* page = PageNavigation::Current();
    return page && page->Kind() == NavigationPage::Home;
}

void GoHome() {
    if (auto* page = PageNavigation::Current())
        LogExceptionIfFaulted(page->NavigateSafelyAsync(NavigationPage::Home, {}));
}

/// Only a relay leads to the server, and that was not tried yet.
bool IsRelayUntried(const TavuServer& server) {
    const auto isUntried = [](const auto& connection) {
        return connection->type == TavuConnectionType::Relay && connection->State() == ConnectionState::Untested;
    };
    return IsNewRelayConnectionRequiredFor(server) && std::ranges::any_of(server.Connections(), isUntried);
}

/// The server may become the primary one in a moment. A friend's that has yet to answer is not waited for, nor is one
/// of the home network that has failed there: from elsewhere it hardly answers, though such a test takes longer.
bool MayAppear(const Server& server) {
    const auto isUntestedHere = [](const auto& connection) {
        return connection->type == TavuConnectionType::Local && connection->State() == ConnectionState::Untested;
    };
    switch (JudgeAccess(*server)) {
        case ServerAccess::Open:
        case ServerAccess::NeedsRelay: return !server->IsSelf();
        case ServerAccess::Untested:
            return !server->IsShared() &&
                   (!IsInLocalNetwork(*server) || std::ranges::any_of(server->Connections(), isUntestedHere));
        default: return false;
    }
}

/// Null while the user is on another page.
IHomeContent* HomeOnShow() {
    const auto* page = PageNavigation::Current();
    return page ? dynamic_cast<IHomeContent*>(page->UntypedDataSource()) : nullptr;
}

}  // namespace

void ShellRefresh::Follow(Async::Scope& scope) {
    primaryServerId_ = manager_.PrimaryServerId();
    QObject* context = scope.Context();
    Platform::Listen(
        &manager_, &TavuServerManager::primaryServerChanged, context,
        [this](const Server& previous, PrimaryServerChangeReason reason) { OnPrimaryServerChanged(previous, reason); });
    Platform::Listen(&manager_, &TavuServerManager::activeConnectionStateChanged, context, [this](const auto& device) {
        if (device->id != primaryServerId_) return;
        const bool isOpeningRelay = relay_ && !relay_->opening.IsDone();  // says itself when that fails
        if (step_ == Step::Restored && !isOpeningRelay) LogExceptionIfFaulted(WarnIfLostAsync(warning_.Begin()));
        OpenRelay();
        if (IsAtHome()) UpdateShellPageState();
        CatchUp();
    });
    Platform::Listen(&manager_, &TavuServerManager::stateChanged, context, [this] { OpenRelay(); });
    Platform::Listen(&manager_, &TavuServerManager::myTavuAccountChanged, context, [this](AccountChange change) {
        if (!IsAnotherUser(change)) return;
        ForgetUser();
        LogExceptionIfFaulted(RefreshStateAsync(PageRefreshReason::AccountSwitch));
    });
    Platform::Listen(&manager_, &TavuServerManager::serverDiscoveryStarted, context,
                     [this] { UpdateShellPageState(); });
    Platform::Listen(&manager_, &TavuServerManager::serverDiscoveryStopped, context, [this] {
        UpdateShellPageState();
        OpenRelay();
    });
    connect(servers_.get(), &ServerChoice::primaryServerChanged, context, [this] { UpdateShellPageState(); });
    connect(menu_.get(), &NavBarSectionsDataSource::sectionsChanged, context, [this] { UpdateShellPageState(); });
    const auto refreshOwnLibrary = [this] {  // which lists the synced items
        if (const auto server = manager_.PrimaryServer(); server && server->IsSelf())
            LogExceptionIfFaulted(menu_->RefreshStateAsync(Token()));
    };
    if (const auto* runs = SyncOperationManager::Current())
        Platform::Listen(runs, &SyncOperationManager::idle, context, refreshOwnLibrary);
    Platform::Listen(SyncStorage::Current(), &SyncStorage::changeEnded, context, refreshOwnLibrary);
    Platform::Listen(SyncStorage::Current(), &SyncStorage::diskChanged, context, [this, refreshOwnLibrary] {
        UpdateShellPageState();
        refreshOwnLibrary();
    });
    const auto* events = EventManager::Current();
    const auto& preferences = *Preferences::Current();
    Platform::Listen(events, &EventManager::preferenceChanged, context, [this, &preferences](const QString& name) {
        if (name == preferences.CameraUploadServerUuid.key || name == preferences.CameraUploadSectionId.key)
            ShowLibraryOfCameraUpload();
    });
}

/// Restored pages stay, since they are recent. Waits a little, because the server may answer in a moment, and longer
/// while the choice of the user covers the message. The home page itself says when the server needs consent.
Async::Task<> ShellRefresh::WarnIfLostAsync(std::stop_token token) {
    do co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(3), token);
    while (HomeUserSelection::IsAsking());
    const Server server = manager_.PrimaryServer();
    if (step_ == Step::Restored && pageState_ != State::NoConnection && server && server->IsUnavailable())
        Toast::Show({.type = MessageType::Error, .content = servers_->ExplainFailure(*server)});
}

void ShellRefresh::OnPrimaryServerChanged(const Server& previous, PrimaryServerChangeReason reason) {
    using enum PageRefreshReason;
    const QString before = std::exchange(primaryServerId_, manager_.PrimaryServerId());
    const bool isOther = primaryServerId_ != before;
    if (!manager_.PrimaryServer() || (!isOther && previous)) return;
    if (isOther) {
        menu_->RemoveSections();
        if (auto* home = HomeOnShow()) home->Clear();
    }
    const bool isAwaited = step_ == Step::Server || IsSearching();  // the current run will use it
    if (!isAwaited) LogExceptionIfFaulted(RefreshStateAsync(isOther ? PrimaryServerSwitch : FullRefresh));
    else if (isOther && (reason_ != PageLoad || reason == PrimaryServerChangeReason::Picker) && !IsAtHome()) GoHome();
}

/// Removes the previous user's content at once: the refresh waits for servers first, and the next user can see the
/// pages already.
void ShellRefresh::ForgetUser() {
    Toast::Clear();
    const auto* page = dynamic_cast<PageBase*>(PageNavigation::Current());
    if (page && page->Frame()) page->Frame()->BeginAnew();
    menu_->RemoveSections();
    if (auto* home = HomeOnShow()) home->Clear();
}

/// The settings or the first upload, maybe in a process of its own, may just have created the library for photos. Then
/// the menu is loaded again.
void ShellRefresh::ShowLibraryOfCameraUpload() {
    const auto& preferences = *Preferences::Current();
    const QString section = preferences.CameraUploadSectionId();
    const bool isHere = !section.isEmpty() && preferences.CameraUploadServerUuid() == manager_.PrimaryServerId();
    if (isHere && !menu_->HasSection(section)) LogExceptionIfFaulted(menu_->RefreshStateAsync(Token()));
}

bool ShellRefresh::IsServerReachable() const {
    return manager_.PrimaryServer() && manager_.PrimaryServer()->IsAvailable();
}

bool ShellRefresh::IsServerLost() const {
    if (!FindAwaitedServer(manager_) && servers_->AccountList() == AccountListState::Awaited) return false;
    return std::ranges::none_of(manager_.AllServers(), MayAppear);
}

/// Until the account service has listed the servers of a user who is signed in, there may be a secure connection.
bool ShellRefresh::IsConsentNeeded() const {
    return !manager_.PrimaryServer() && servers_->ClosedServer() &&
           servers_->AccountList() != AccountListState::Awaited;
}

/// Sign-in failed at the start. Ask for the PIN now: another person may be using the device.
Async::Task<> ShellRefresh::SignInSilentlyAsync(std::stop_token) {
    if (co_await AccountFollower::Current()->SignInFromCredentialsAsync() && !HomeUserSelection::IsAsking())
        co_await HomeUserSelection::Current()->SelectHomeUserAccountAsync(HomeUserSelection::Initiative::Application);
}

/// Shows the users of the home once `news` has loaded them. A refresh of the account loads them, too.
template <class News>
Async::Task<> ShellRefresh::ShowUsersAsync(Async::Task<News> news) {
    try {
        co_await news;
        co_await users_->InitializeAsync();
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) co_return;
        logLog.Failed(TavuEventLevel::Warning, "refreshing home user accounts");
    }
}

// The state that the window shows.

void ShellRefresh::GoTo(Step step) {
    if (std::exchange(step_, step) != step) emit isSearchingChanged();
    UpdateShellPageState();
}

ShellRefresh::State ShellRefresh::StateOfPage() const {
    using enum PageRefreshReason;
    const auto server = manager_.PrimaryServer();
    const bool isMissing = !IsServerReachable() && !(server && IsRelayUntried(*server));
    const bool isWhole = reason_ == FullRefresh || reason_ == AccountSwitch;
    const auto loading = isWhole ? State::Refreshing : State::Loading;
    const bool isOwner = SyncListManager::IsOwnerSignedIn();
    const bool isDiskMissing = server && server->IsSelf() && SyncStorage::Current()->IsDiskMissing() && isOwner;
    const auto nothing = isDiskMissing ? State::NoDisk : isOwner ? State::NoContent : State::OthersContent;
    if (step_ != Step::None && servers_->IsServerMissing()) return nothing;
    switch (step_) {
        case Step::None: return State::NotLoaded;
        case Step::Server: return loading;
        case Step::LongSearch:
        case Step::Content:
            if (!server && IsServerLost()) return State::NoConnection;
            [[fallthrough]];
        case Step::Search: return server && isMissing ? State::NoConnection : loading;
        case Step::Over:
            if (isMissing && (server || !manager_.IsDiscoveringServers() || servers_->ClosedServer()))
                return State::NoConnection;
            break;
        case Step::Restored:
            if (isMissing && servers_->ClosedServer()) return State::NoConnection;
            break;
    }
    // This device acts as the server, and the menu has no libraries.
    const bool isEmpty = server && server->IsSelf() && menu_->Libraries().Entries().IsEmpty();
    return isEmpty || isDiskMissing ? nothing : State::Normal;
}

QString ShellRefresh::SyncOwner() const { return Preferences::Current()->SyncCurrentUsername(); }

void ShellRefresh::UpdateShellPageState() {
    const auto state = StateOfPage();
    // A player page is not disturbed by a change of state, except by the end of a refresh that began earlier.
    const auto* page = PageNavigation::Current();
    const bool isOver = pageState_ < State::Normal && (step_ == Step::Over || step_ == Step::Restored);
    if (page && page->IsMediaPlayerPage() && !isOver) return;
    if (SetProperty(pageState_, state, &ShellRefresh::pageStateChanged)) {
        Log("TavuShell").Verbose("Page state changed to {0}", EnumName(state));
        const bool isStuck = state == State::NoConnection;
        userWait_ = isStuck && AppCore::Current() ? AppCore::Current()->WaitForUser() : nullptr;
    }
    if (state >= State::Normal && state != State::NoConnection)
        LogExceptionIfFaulted(NotifyShellContentLoadedAsync(Token()));
}

Async::Task<> ShellRefresh::NotifyShellContentLoadedAsync(std::stop_token token) {
    const auto isLaunching = [] { return AppCore::Current() && AppCore::Current()->IsLaunching(); };
    if (!isLaunching()) co_return;
    co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(1), token);
    if (isLaunching()) AppCore::Current()->NotifyShellContentLoaded();  // the launch may have ended meanwhile
}

// Loading.

Async::Task<> ShellRefresh::RefreshStateAsync(PageRefreshReason reason) {
    LogStep(reason, "invoked...");
    ++runs_;
    // Opens the home page now: when the previous runs are over, the user may have gone on from there.
    const bool isNewHome =
        reason == PageRefreshReason::AccountSwitch || reason == PageRefreshReason::PrimaryServerSwitch;
    if (isNewHome && !IsAtHome()) {
        LogStep(reason, "Forcing navigation to home page");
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
    auto turn = co_await refreshing_.Obtain(lifetime);
    LogStep(reason, "executing...");
    bool hasSearched = false;
    {
        const auto end = qScopeGuard([this, lifetime] {
            GoTo(Step::Over);
            missed_.end = missed_.end && lifetime.stop_requested();
            CatchUp();
        });
        missed_ = {.server = true, .home = true, .end = true};
        reason_ = reason;
        RefreshAccount(reason);
        hasSearched = co_await FindServerAsync(reason, lifetime);
        co_await LoadContentAsync(reason, lifetime);
        missed_.end = false;
    }
    if (reason != PageRefreshReason::FullRefresh || hasSearched) co_return;
    turn.reset();  // a refresh for the next user need not wait for that
    LogStep(reason, "refreshing devices at third attempt since we hadn't refreshed yet...");
    co_await servers_->RefreshDevicesAsync();
}

/// Starts to refresh the account. Nothing waits for the result, because the account service may not answer.
void ShellRefresh::RefreshAccount(PageRefreshReason reason) {
    using enum PageRefreshReason;
    if (reason == PrimaryServerSwitch) return;
    LogStep(reason, "refreshing account information from the account service...");
    if (reason == AccountSwitch) {
        if (users_->IsInHome())
            LogExceptionIfFaulted(
                ShowUsersAsync(manager_.Session().GetHomeAccountsContainerAsync(MyTavuSession::Refresh::Always)));
    } else if (manager_.MyTavuAccount().IsSignedIn()) {
        LogExceptionIfFaulted(ShowUsersAsync(manager_.Session().TryRefreshMyTavuAccountAsync()));
    } else {
        LogExceptionIfFaulted(SignInSilentlyAsync(Token()));
    }
}

/// Ends when a server can be reached, or when none is to be expected. Returns whether it had to look for one.
Async::Task<bool> ShellRefresh::FindServerAsync(PageRefreshReason reason, std::stop_token lifetime) {
    const Server server = manager_.PrimaryServer();
    const bool isFirst = step_ < Step::Server;
    GoTo(isFirst || IsServerReachable() ? Step::Server : Step::Search);
    OpenRelay();
    if (server && (isFirst || !IsServerReachable())) {
        if (isFirst) LogStep(reason, "doing initial connection testing on primary server...");
        const auto test =
            server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, lifetime);
        // A relay may open before the test of the direct addresses ends.
        if (isFirst && IsServerReachable()) co_await test.Ended();
        else if (isFirst) co_await WaitForServerAsync(AwaitAndIgnoreCancellation(test), lifetime);
    }
    if (IsServerReachable()) co_return false;

    GoTo(Step::Search);
    QObject patience;
    Async::Clock::Current().CallAfter(std::chrono::seconds(3), &patience, [this] { GoTo(Step::LongSearch); });
    std::optional<Async::Task<>> search;
    if (reason != PageRefreshReason::PrimaryServerSwitch) {
        LogStep(reason, "refreshing devices since primary server is not available...");
        search = servers_->RefreshDevicesAsync();
    }
    if (manager_.IsDiscoveringServers()) {
        LogStep(reason, "already discovering servers. Waiting until one becomes available...");
        co_await WaitForServerAsync(Async::Emitted(&manager_, &TavuServerManager::serverDiscoveryStopped, lifetime),
                                    lifetime);
    }
    if (search && !IsServerReachable() && !IsConsentNeeded()) {
        LogStep(reason, "refreshing devices at second attempt since primary server is not available...");
        co_await WaitForServerAsync(*search, lifetime);
    }
    if (relay_) co_await relay_->opening.Ended();
    co_return search.has_value();
}

/// Waits until there is a server, or the search has ended.
Async::Task<> ShellRefresh::WaitForServerAsync(Async::Task<> search, std::stop_token lifetime) {
    const Async::Completion<> news;
    const QObject context;
    const auto isFirstFound = [this] {
        const auto isThere = [](const Server& server) {
            const bool hasRelay = IsOwnedOrInHome(server->Ownership()) && IsRelayUntried(*server);
            return !server->IsSelf() && (server->IsAvailable() || hasRelay);
        };
        return manager_.PrimaryServerId().isEmpty() && std::ranges::any_of(manager_.AllServers(), isThere);
    };
    const auto look = [this, isFirstFound, news] {
        if (IsServerReachable() || isFirstFound() || IsConsentNeeded()) news.Set();
    };
    connect(servers_.get(), &ServerChoice::primaryServerChanged, &context, look);
    Platform::Listen(&manager_, &TavuServerManager::primaryServerChanged, &context, look);
    Platform::Listen(&manager_, &TavuServerManager::activeConnectionStateChanged, &context, look);
    Platform::Listen(&manager_, &TavuServerManager::stateChanged, &context, look);
    look();                       // a server may have been found before the connections above
    Async::Scope wait(lifetime);  // ends the wait for news with this function
    co_await Async::First(news.Awaited(wait.Token()), search);
    Async::ThrowIfCanceled(lifetime);
    const bool isOtherExpected = manager_.MyTavuAccount().IsSignedIn() && IsConsentNeeded();
    if (!isFirstFound() && !isOtherExpected) co_return;
    // A better server may answer in this time. The user's own gets more of it, so that its relay can open.
    const auto isOwnExpected = [this] {
        const Server awaited = FindAwaitedServer(manager_);
        return awaited && !awaited->IsShared() && JudgeAccess(*awaited) == ServerAccess::Untested;
    };
    for (int seconds = 0; seconds < 1 || (seconds < 4 && isOwnExpected()); ++seconds)
        co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(1), lifetime);
    if (isFirstFound()) manager_.SelectBestPrimaryServer(ServerSearch::None);
}

/// Loads the home page, if the user is there, and the menu.
Async::Task<> ShellRefresh::LoadContentAsync(PageRefreshReason reason, std::stop_token lifetime) {
    GoTo(Step::Content);
    missed_.server = !IsServerReachable();
    auto* home = HomeOnShow();
    missed_.home = !home;
    if (home) co_await AwaitAndIgnoreCancellation(home->RefreshStateAsync(reason));

    LogStep(reason, "Refreshing nav bar sections");
    menu_->Libraries().SetFetching(true);
    const auto isFetching = qScopeGuard([this] { menu_->Libraries().SetFetching(false); });
    const auto menu = menu_->RefreshStateAsync(lifetime);
    co_await menu.Ended();
    missed_.server = missed_.server || !IsServerReachable();
}

/// Loads what the last run has missed, as soon as that is possible.
void ShellRefresh::CatchUp() {
    const bool isServerBack = missed_.server && IsServerReachable();
    auto* home = HomeOnShow();
    if (home && isServerBack) home->StopWaitingForServer();  // this run, or the next, loads it with everything else
    if ((step_ != Step::Over && step_ != Step::Restored) || Lifetime().stop_requested()) return;
    if (!missed_.end && !isServerBack) return;
    const auto reason = std::exchange(missed_, {}).end ? PageRefreshReason::PageLoad : PageRefreshReason::FullRefresh;
    LogExceptionIfFaulted(RefreshStateAsync(reason));
}

/// To be called whenever the last direct address may have failed, or the account service may have named a relay.
void ShellRefresh::OpenRelay() {
    const Server server = manager_.PrimaryServer();
    const bool isOpening = relay_ && relay_->server == server && !relay_->opening.IsDone();
    if (isOpening || step_ == Step::None || !server || !IsRelayUntried(*server)) return;
    warning_.End();  // the user is told when the relay fails
    relay_ = {server, OpenRelayAsync(server, Lifetime())};
    LogExceptionIfFaulted(relay_->opening);
}

Async::Task<> ShellRefresh::OpenRelayAsync(Server server, std::stop_token lifetime) {
    co_await Async::Enter{Async::Home::Main()};  // after all listeners have heard of the change
    // A server in our network may just have got another address. Then it answers the search within this time.
    if (IsInLocalNetwork(*server) && manager_.IsDiscoveringServers())
        co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(2), lifetime);
    if (server == manager_.PrimaryServer()) co_await servers_->ActivateRelayConnectionAsync(server, lifetime);
}

/// The home page may lack content, because the user was on another page during the last run, or the server was away. It
/// is loaded now, unless a run is about to do that.
void ShellRefresh::OnPageChanged() {
    servers_->SetPageOpen(!IsAtHome());
    auto* home = HomeOnShow();
    if (!home || step_ == Step::None || step_ == Step::Server || IsSearching()) return;
    if (std::exchange(missed_.home, false) || home->IsEmpty() || pageState_ != State::Normal)
        LogExceptionIfFaulted(home->RefreshStateAsync(PageRefreshReason::FullRefresh));
}

/// Loads the restored home page again, now or when the user comes there. Its rows were saved before the server knew
/// what was played last.
Async::Task<> ShellRefresh::RefreshHomeAsync(Server server, std::stop_token lifetime) {
    co_await server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, lifetime);
    if (step_ != Step::Restored) co_return;
    missed_.server = !IsServerReachable();
    if (missed_.server) co_return;
    missed_.home = true;
    OnPageChanged();
}

void ShellRefresh::OnResumedState() {
    const Server chosen = manager_.PrimaryServer();
    const bool wasStandingIn = menu_->IsOfThisDevice() && chosen && !chosen->IsSelf();
    if (wasStandingIn) LogExceptionIfFaulted(ResumeThisDeviceAsync(chosen, Lifetime()));
    else Resume();
}

/// The user left while this device stood in for the chosen server. It goes on doing so if that server is still away.
Async::Task<> ShellRefresh::ResumeThisDeviceAsync(Server chosen, std::stop_token lifetime) {
    co_await chosen->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, lifetime);
    if (step_ != Step::None) co_return;  // a refresh has begun meanwhile
    if (const Server self = manager_.SelfServer(); self && !chosen->IsAvailable()) {
        primaryServerId_ = self->id;  // the restored pages and menu are those of this device already
        manager_.RevertToSelfServer();
        LogExceptionIfFaulted(menu_->RefreshStateAsync(lifetime));
    }
    Resume();
}

void ShellRefresh::Resume() {
    const QDateTime left = SuspensionManager::Current()->sessionState.timeStamp;
    const qint64 age = std::abs(left.msecsTo(QDateTime::currentDateTimeUtc()));  // the clock may have been set back
    const bool isOld = age > std::chrono::milliseconds(freshness).count();
    const bool isOfThisServer = menu_->HasSections();
    if (!isOfThisServer) menu_->RemoveSections();
    if (isOld || !isOfThisServer) return LogExceptionIfFaulted(RefreshStateAsync(PageRefreshReason::FullRefresh));
    const auto* home = HomeOnShow();
    missed_.server = home && home->IsEmpty();
    GoTo(Step::Restored);
    LogExceptionIfFaulted(WarnIfLostAsync(warning_.Begin()));  // it may have failed a test before there was a window
    OpenRelay();
    // Without a network nobody else tests the server, and the pages would look as if it could be reached.
    if (const Server server = manager_.PrimaryServer()) LogExceptionIfFaulted(RefreshHomeAsync(server, Lifetime()));
    ShowLibraryOfCameraUpload();
    LogExceptionIfFaulted(users_->InitializeAsync());
}

}  // namespace Tavu
