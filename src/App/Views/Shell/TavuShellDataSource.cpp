#include "TavuShellDataSource.h"

#include <App/Model/Items/FriendlyTexts.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/Toast.h>
#include <App/Views/Account/HomeUserSelection.h>
#include <App/Views/Account/SignInMyTavuPopup.h>
#include <App/Views/Home/MainPage.h>
#include <Async/Together.h>
#include <Core/Application/AppCore.h>
#include <Foundation/Account/AccountFollower.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/Relays.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QScopeGuard>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr auto shellTag = "TavuShellDataSource";

std::stop_token Lifetime() {
    const auto* lifetime = AppLifetimeStatus::Current();
    return lifetime ? lifetime->CancellationToken() : std::stop_token();
}

Async::Task<> RefreshDevicesAsync() {
    auto* finder = IServerFinder::Current();
    if (finder) co_await AwaitAndIgnoreCancellation(finder->RefreshAsync());
}

/// Tells people once why their films look worse than at home.
void ExplainRelay() {
    auto* preferences = Preferences::Current();
    if (!preferences || preferences->RelayDisplayedWelcomeMessage()) return;
    preferences->RelayDisplayedWelcomeMessage.Set(true);
    LogExceptionIfFaulted(ShowSimpleDialogAsync(
        TavuShellDataSource::tr("Direct connection is unavailable"),
        TavuShellDataSource::tr("No direct connection to your server is available, so available streaming qualities "
                                "will be limited.")));
}

Question<AutoDowngradeToInsecureConnection> AllowDowngradeToInsecureConnectionDialog(const TavuServer& server) {
    using enum AutoDowngradeToInsecureConnection;
    return {
        "AllowDowngradeToInsecureConnectionDialog",
        TavuShellDataSource::tr("We're sorry, but we can't reach %1 securely").arg(server.name),
        TavuShellDataSource::tr("Would you like to allow insecure connections?"),
        {{ToDescription(Never), Never}, {ToDescription(OnSameNetwork), OnSameNetwork}, {ToDescription(Always), Always}},
        Invalid};  // a question that was closed or never asked changes nothing
}

}  // namespace

TavuShellDataSource::TavuShellDataSource()
    : manager_(*TavuServerManager::Current()),
      servers_(Async::Make<TavuServerViewModelManager>(manager_)),
      users_(Async::Make<UsersDataSource>(manager_)) {}

QString TavuShellDataSource::PageStateName() const { return QString::fromLatin1(EnumName(pageState_)); }

bool TavuShellDataSource::IsDiscoveryInProgress() const { return manager_.IsDiscoveringServers(); }

// What happens elsewhere.

void TavuShellDataSource::RegisterPageAndSubPageScope(Async::Scope& scope) {
    const auto refresh = [this](PageRefreshReason reason) { LogExceptionIfFaulted(RefreshStateAsync(reason)); };
    QObject* context = scope.Context();
    connect(&manager_, &TavuServerManager::primaryServerChanged, context, [this, refresh](const Server& previous) {
        const QString before = primaryServerId_;
        FollowPrimaryServer();
        if (!manager_.PrimaryServer()) return;
        if (primaryServerId_ != before) refresh(PageRefreshReason::PrimaryServerSwitch);
        else if (!previous) refresh(PageRefreshReason::FullRefresh);  // it has been found again
    });
    connect(&manager_, &TavuServerManager::serverDiscoveryStarted, context, [this] {
        emit isDiscoveryInProgressChanged();
        UpdateShellPageState();
    });
    connect(&manager_, &TavuServerManager::serverDiscoveryStopped, context, [this] {
        emit isDiscoveryInProgressChanged();
        UpdateShellPageState();
    });
    connect(&manager_, &TavuServerManager::activeConnectionStateChanged, context, [this](const auto& device) {
        if (isMainPage_ && device->id == primaryServerId_) UpdateShellPageState();
    });
    connect(&manager_, &TavuServerManager::myTavuAccountChanged, context, [this](AccountChange change) {
        if (IsAnotherUser(change)) ForgetUser();
    });
    if (auto* events = EventManager::Current()) {
        connect(events, &EventManager::myTavuSignIn, context, [refresh] { refresh(PageRefreshReason::AccountSwitch); });
        connect(events, &EventManager::myTavuAccountSwitched, context,
                [refresh] { refresh(PageRefreshReason::AccountSwitch); });
        connect(events, &EventManager::myTavuSignOut, context,
                [refresh] { refresh(PageRefreshReason::AccountSwitch); });
    }
    FollowPrimaryServer();
}

void TavuShellDataSource::FollowPrimaryServer() {
    primaryServerId_ = manager_.PrimaryServerId();
    emit primaryServerChanged();
}

// The user.

bool TavuShellDataSource::ChooseUser() {
    if (!users_->IsSignedIn()) LogExceptionIfFaulted(Async::Make<SignInMyTavuPopup>()->ShowAsync(Token()));
    else if (users_->IsInHome()) HomeUserSelection::Current()->SwitchUser();
    else return false;
    return true;
}

void TavuShellDataSource::SignOut() {
    if (users_->IsSignedIn()) manager_.Session().SignOutMyTavu();
}

/// At once: the refresh waits for servers first, and the next user is looking already.
void TavuShellDataSource::ForgetUser() {
    if (Page()) Page()->GoHome();
    menu_->RemoveSections();
    if (auto* page = dynamic_cast<MainPage*>(PageNavigation::Current())) page->DataSource().Clear();
}

/// For who was offline at the start. Anybody may sit there by now.
Async::Task<> TavuShellDataSource::SignInSilentlyAsync(std::stop_token) {
    auto* account = AccountFollower::Current();
    if (account && co_await account->SignInFromCredentialsAsync() && !HomeUserSelection::Current()->IsAsking())
        co_await HomeUserSelection::Current()->SelectHomeUserAccountAsync(HomeUserSelection::Initiative::Application);
}

/// Once `news` of them is there; the account's refresh brings some, too.
template <class News>
Async::Task<> TavuShellDataSource::ShowUsersAsync(Async::Task<News> news) {
    try {
        co_await news;
        co_await users_->InitializeAsync();
    } catch (const std::exception& failure) {
        if (IsOperationCanceledException(std::current_exception())) co_return;
        TavuTrace::Warning("[{0}] - {1} refreshing home user accounts: {2}", shellTag,
                           GetInnerExceptionChainText(std::current_exception()), failure.what());
    }
}

// The state of it all.

void TavuShellDataSource::SetRefreshState(PageRefreshState state) {
    refreshState_ = state;
    UpdateShellPageState();
}

void TavuShellDataSource::UpdateShellPageState() {
    const auto* page = PageNavigation::Current();
    if (page && page->IsMediaPlayerPage()) return;
    const auto server = manager_.PrimaryServer();
    const auto state = [&] {
        switch (refreshState_) {
            case PageRefreshState::Invalid: return ShellPageState::NotLoaded;
            case PageRefreshState::Loading: return ShellPageState::Loading;
            case PageRefreshState::Refreshing: return ShellPageState::Refreshing;
            case PageRefreshState::Loaded: break;
        }
        const bool isSearchOver = server || !manager_.IsDiscoveringServers();
        const bool isMissing = !server || !server->IsAvailable();
        return isSearchOver && isInitialConnectionTestDone_ && isMissing ? ShellPageState::NoConnection
                                                                         : ShellPageState::Normal;
    }();
    if (SetProperty(pageState_, state, &TavuShellDataSource::pageStateChanged))
        TavuTrace::Verbose("[{0}] - Page state changed to {1}", "TavuShell", EnumName(state));
    if (state == ShellPageState::Normal) LogExceptionIfFaulted(NotifyShellContentLoadedAsync(Token()));
}

Async::Task<> TavuShellDataSource::NotifyShellContentLoadedAsync(std::stop_token token) {
    if (!AppCore::Current() || !AppCore::Current()->IsLaunching()) co_return;
    co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(1), token);
    if (AppCore::Current()) AppCore::Current()->NotifyShellContentLoaded();
}

// Loading.

Async::Task<> TavuShellDataSource::LoadStateAsync(NavigationParameter, std::stop_token) {
    return RefreshStateAsync(PageRefreshReason::PageLoad);
}

Async::Task<> TavuShellDataSource::RefreshStateAsync(std::stop_token) {
    return RefreshStateAsync(PageRefreshReason::FullRefresh);
}

Async::Task<> TavuShellDataSource::RefreshStateAsync(PageRefreshReason reason) {
    TavuTrace::Debug("[{0}] - RefreshStateAsync({1}) invoked...", shellTag, EnumName(reason));
    return RefreshAsync(reason, Lifetime());
}

Async::Task<> TavuShellDataSource::RefreshAsync(PageRefreshReason reason, std::stop_token lifetime) {
    using enum PageRefreshReason;
    const auto turn = co_await refreshing_.Obtain(lifetime);
    if (pendingRefreshReason_ == PageLoad) reason = std::exchange(pendingRefreshReason_, None);
    TavuTrace::Debug("[{0}] - RefreshStateAsync({1}) executing...", shellTag, EnumName(reason));
    const auto log = [reason](const char* step) {
        TavuTrace::Debug("[{0}] - RefreshStateAsync({1}) - {2}", shellTag, EnumName(reason), step);
    };
    if (!isMainPage_ && reason != FullRefresh && reason != PageLoad && Page()) {
        log("Forcing navigation to home page");
        Page()->GoHome();
    }

    const Server before = manager_.PrimaryServer();
    const bool isWholeAccount = reason == PageLoad || reason == FullRefresh || reason == AccountSwitch;
    const bool willBeSuperseded = reason == PageLoad && !before;
    SetRefreshState(reason == FullRefresh || reason == AccountSwitch ? PageRefreshState::Refreshing
                                                                     : PageRefreshState::Loading);
    const auto finish = [this] {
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
    UpdateShellPageState();

    const auto isReachable = [this] { return manager_.PrimaryServer() && manager_.PrimaryServer()->IsAvailable(); };
    std::optional<Async::Task<>> search;
    if (isWholeAccount && !isReachable()) {
        log("refreshing devices since primary server is not available...");
        search = RefreshDevicesAsync();
    }
    if (!isReachable() && manager_.IsDiscoveringServers()) co_await WaitForServerAsync(lifetime);
    if (!isReachable() && search) co_await *search;

    const Server server = manager_.PrimaryServer();
    if (server && IsNewRelayConnectionRequiredFor(*server)) co_await ActivateRelayConnectionAsync(server, lifetime);
    if (willBeSuperseded && server) {
        log("Setting pending refresh reason");
        pendingRefreshReason_ = reason;  // the refresh for the new server, which waits already, does it all
        interruption.dismiss();
        co_return;
    }

    co_await RefreshPageStateAsync(reason);
    log("Refreshing nav bar sections");
    menu_->Libraries().SetFetching(true);
    const auto menu = menu_->RefreshStateAsync(lifetime);
    co_await menu.Ended();
    interruption.dismiss();
    finish();
    if (reason == FullRefresh && !search) co_await RefreshDevicesAsync();
}

/// Until there is a server, or nobody looks for one any more.
Async::Task<> TavuShellDataSource::WaitForServerAsync(std::stop_token lifetime) {
    TavuTrace::Debug("[{0}] - already discovering servers. Waiting until one becomes available...", shellTag);
    const Async::Completion<> news;
    const QObject context;
    const auto look = [this, news] {
        const auto server = manager_.PrimaryServer();
        if ((server && server->IsAvailable()) || !manager_.IsDiscoveringServers()) news.Set();
    };
    connect(&manager_, &TavuServerManager::primaryServerChanged, &context, look);
    connect(&manager_, &TavuServerManager::activeConnectionStateChanged, &context, look);
    connect(&manager_, &TavuServerManager::serverDiscoveryStopped, &context, look);
    look();  // what happened before we listened
    co_await news.Awaited(lifetime);
}

Async::Task<> TavuShellDataSource::RefreshPageStateAsync(PageRefreshReason reason) {
    emit primaryServerChanged();
    if (auto* page = dynamic_cast<MainPage*>(PageNavigation::Current()))
        co_await AwaitAndIgnoreCancellation(page->DataSource().RefreshStateAsync(reason));
}

void TavuShellDataSource::OnResumedState() {
    refreshState_ = PageRefreshState::Loaded;  // the pages have their data; fresh ones follow
    LogExceptionIfFaulted(RefreshStateAsync(PageRefreshReason::FullRefresh));
}

void TavuShellDataSource::OnAppResumed() {
    if (std::exchange(isCutShort_, false)) LogExceptionIfFaulted(RefreshStateAsync(PageRefreshReason::PageLoad));
}

// The user chooses a server.

void TavuShellDataSource::LookForServers() { LogExceptionIfFaulted(LookForServersAsync(Token())); }

/// Once the list stands still, so that it does not slide in and grow at the same time.
Async::Task<> TavuShellDataSource::LookForServersAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(1), token);
    co_await RefreshDevicesAsync();
}

void TavuShellDataSource::SelectServer(const QString& id) { LogExceptionIfFaulted(TrySetPrimaryServerAsync(id)); }

Async::Task<> TavuShellDataSource::TrySetPrimaryServerAsync(QString id) {
    const Server server = manager_.FindServer(id);
    const auto selection = selection_.Begin();
    if (server && id != manager_.PrimaryServerId()) co_await SelectServerAsync(server, selection).Ended();
    emit primaryServerChanged();  // also when it is the old one, for whoever showed the choice already
}

Async::Task<> TavuShellDataSource::SelectServerAsync(Server server, std::stop_token selection) {
    if (!server->IsAvailable() && co_await server->IsDnsRebindingProtectionPreventingConnectionAsync()) {
        const auto connection = server->ActiveConnection();
        co_return co_await ShowSimpleDialogAsync(
            tr("DNS Rebind Protection detected"),
            tr("Your router or ISP appears to be preventing us from accessing the Tavu Media Server directly "
               "at %1.\n\nIn many cases, this is something you can fix with a configuration change.")
                .arg(connection ? connection->address.toString() : QString()));
    }
    TavuTrace::Info("[{0}] - Attempting to set {1} as primary server", shellTag, server->name);
    if (IsNewRelayConnectionRequiredFor(*server) && !co_await ActivateRelayConnectionAsync(server, selection))
        co_return;

    const auto connection = server->ActiveConnection();
    if (connection && !IsSecure(*connection) && !AllowDowngradeToInsecureConnection(*server)) {
        const auto setting = co_await Dialogs::AskAsync(AllowDowngradeToInsecureConnectionDialog(*server));
        if (setting == AutoDowngradeToInsecureConnection::Invalid) co_return;
        Preferences::Current()->AllowInsecureConnections.Set(setting);
        if (!AllowDowngradeToInsecureConnection(*server, setting)) co_return;
        co_await server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, selection);
    }
    manager_.SetPrimaryServer(server, PrimaryServerChangeReason::Picker, "user selection");
}

Async::Task<bool> TavuShellDataSource::ActivateRelayConnectionAsync(Server server, std::stop_token token) {
    CrashReportHelper::LeaveBreadCrumb(TavuEventLevel::Debug, "[{0}] - Starting relay connection for {1}...", shellTag,
                                       server->name);
    if (!IsNewRelayConnectionRequiredFor(*server)) co_return true;
    const bool isThere = co_await StartRelayForServerAsync(server, token);
    if (isThere) ExplainRelay();
    else
        Toast::Show({.type = MessageType::Error,
                     .content = tr("Could not establish relay connection to %1").arg(server->name)});
    co_return isThere;
}

}  // namespace Tavu
