#include "ServerChoice.h"

#include "ConnectionPopup.h"
#include "ServerClaiming.h"
#include "ServerClaimingPopup.h"

#include <App/Binding/ProgressBarScope.h>
#include <App/Model/Items/FriendlyTexts.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/Toast.h>
#include <App/Views/Account/SigningIn.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Metrics/InteractionReports.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Texts/HelpPages.h>
#include <Net/Devices/AwaitedServer.h>
#include <Net/Devices/Relays.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QDesktopServices>
#include <QScopeGuard>

#include <algorithm>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr Log logLog{"TavuShellDataSource"};  // the tag by which people find these lines in the log

/// Explains, only once, why a relay makes films look worse than at home.
void ExplainRelay() {
    auto* preferences = Preferences::Current();
    if (preferences->RelayDisplayedWelcomeMessage()) return;
    preferences->RelayDisplayedWelcomeMessage.Set(true);
    ReportPageNavigation({{"page", "relayNotification"}, {"mode", "modal"}});
    QString text = ServerChoice::tr(
        "No direct connection to your server is available, so available streaming "
        "qualities will be limited.");
    if (!helpPages.relay.isEmpty()) text += ' ' + ServerChoice::tr("Learn more at %1.").arg(helpPages.relay.toString());
    LogExceptionIfFaulted(ShowSimpleDialogAsync(ServerChoice::tr("Direct connection is unavailable"), text));
}

Async::Task<> ExplainDnsRebindingProtectionAsync(std::shared_ptr<TavuConnection> connection) {
    const QString title = ServerChoice::tr("DNS Rebind Protection detected");
    const QString text =
        ServerChoice::tr(
            "Your router or ISP appears to be preventing us from accessing the Tavu Media Server directly "
            "at %1.\n\nIn many cases, this is something you can fix with a configuration change.")
            .arg(connection ? connection->address.toString() : QString());
    const QUrl article = helpPages.dnsRebindingProtection;
    if (article.isEmpty()) co_return co_await ShowSimpleDialogAsync(title, text);
    const auto question = SimpleYesNoDialog(
        title, text + ' ' +
                   ServerChoice::tr("Would you like to open our support article that has information on DNS Rebinding "
                                    "Protection?"));
    if (co_await Dialogs::AskAsync(question) == SimpleYesNoDialogOutcome::Yes) QDesktopServices::openUrl(article);
}

bool HasSyncedItems() { return SyncStorage::Current()->UsedSyncStorageSpace().value_or(0) > 0; }

/// Whether the setting allows plain http to any address of the server.
bool IsOpenedBy(const TavuServer& server, AutoDowngradeToInsecureConnection setting) {
    return std::ranges::any_of(server.Connections(), [&](const auto& connection) {
        const auto use = JudgeUse(server, *connection, setting);
        return !IsSecure(*connection) && (use == ConnectionUse::Allowed || use == ConnectionUse::NeedsConsent);
    });
}

/// For a server that plain http within the local network does not lead to; else empty.
QString ExplainDistance(const TavuServer& server) {
    using enum AutoDowngradeToInsecureConnection;
    if (IsOpenedBy(server, OnSameNetwork) || !IsOpenedBy(server, Always)) return {};
    return ServerChoice::tr("%1 isn’t on this network. To connect to it, choose “%2”.")
        .arg(server.name, ToDescription(Always));
}

Question<AutoDowngradeToInsecureConnection> AllowDowngradeToInsecureConnectionDialog(const TavuServer& server) {
    using enum AutoDowngradeToInsecureConnection;
    const QString question = ServerChoice::tr("Would you like to allow insecure connections?");
    return {
        "AllowDowngradeToInsecureConnectionDialog",
        ServerChoice::tr("We’re sorry, but we can’t reach %1 securely").arg(server.name),
        (question + ' ' + ExplainDistance(server)).trimmed(),
        {{ToDescription(Never), Never}, {ToDescription(OnSameNetwork), OnSameNetwork}, {ToDescription(Always), Always}},
        Invalid};  // a question that was closed or never asked changes nothing
}

}  // namespace

ServerChoice::ServerChoice(TavuServerManager& manager)
    : manager_(manager), servers_(Async::Make<TavuServerViewModelManager>(manager)) {
    Platform::Listen(&manager, &TavuServerManager::primaryServerChanged, this, &ServerChoice::primaryServerChanged);
    Platform::Listen(&manager, &TavuServerManager::primaryServerChanged, this,
                     [this](const Server&, PrimaryServerChangeReason reason) {
                         TellOfStandIn(reason);
                         if (reason == PrimaryServerChangeReason::Picker) OnPresentServerUsed();
                     });
    Platform::Listen(EventManager::Current(), &EventManager::playRequested, this, &ServerChoice::OnPresentServerUsed);
    Platform::Listen(&manager, &TavuServerManager::myTavuAccountChanged, this, &ServerChoice::primaryServerChanged);
    Platform::Listen(&manager, &TavuServerManager::serverDiscoveryStarted, this,
                     &ServerChoice::isDiscoveryInProgressChanged);
    Platform::Listen(&manager, &TavuServerManager::serverDiscoveryStopped, this,
                     &ServerChoice::isDiscoveryInProgressChanged);
    Platform::Listen(&manager, &TavuServerManager::accountListChanged, this,
                     &ServerChoice::isDiscoveryInProgressChanged);
    connect(servers_.get(), &BindableBase::propertiesChanged, this, &ServerChoice::primaryServerChanged);
    // A search may end with the news that the server that needed consent is gone.
    connect(this, &ServerChoice::isDiscoveryInProgressChanged, this, &ServerChoice::primaryServerChanged);
}

TavuServerViewModel* ServerChoice::ClosedServer() const {
    const Server server = manager_.ServerThatNeedsConsent();
    return server ? servers_->Find(server->id) : nullptr;
}

TavuServerViewModel* ServerChoice::AwaitedServer() const {
    const Server awaited = IsStandIn() || !manager_.PrimaryServer() ? FindAwaitedServer(manager_) : nullptr;
    return awaited ? servers_->Find(awaited->id) : nullptr;
}

AccountListState ServerChoice::AccountList() const {
    const auto* finder = IServerFinder::Current();
    return finder ? finder->AccountList() : AccountListState::Loaded;
}

/// Says that another server stands in for the chosen one. Otherwise the user would wonder whose films these are. This
/// device needs no explanation.
void ServerChoice::TellOfStandIn(PrimaryServerChangeReason reason) const {
    const Server standIn = manager_.PrimaryServer(), chosen = manager_.ChosenServer();
    if (reason != PrimaryServerChangeReason::Fallback || !IsStandIn() || standIn->IsSelf() || !chosen) return;
    const QString cause = chosen->IsSelf() ? ExplainFailure(*chosen) : tr("%1 refused access.").arg(chosen->name);
    Toast::Show({.content = HasRefused(*chosen)
                                ? cause + ' ' + tr("Showing %1.").arg(standIn->name)
                                : tr("Can’t reach %1. Showing %2 until it’s back.").arg(chosen->name, standIn->name)});
}

QString ServerChoice::ExplainFailure(const TavuServer& server) const {
    const auto* row = servers_->Find(server.id);
    if (const QString reason = row ? row->UnavailabilityReason() : QString(); !reason.isEmpty())
        return tr("Can’t use %1. %2.").arg(row->Name(), reason);
    if (IsClosedByUser(server)) return tr("%1 has no secure connection").arg(server.name);
    if (!HasRefused(server)) return tr("Can’t reach %1").arg(server.name);
    return tr("%1 refused access.").arg(server.name) + ' ' +
           SigningIn::Explain(tr("Sign in with the account that owns this server."));
}

bool ServerChoice::IsServerMissing() const {
    const Server server = manager_.PrimaryServer();
    return server && server->IsSelf() && IsStandIn() && !HasSyncedItems();
}

bool ServerChoice::CanBrowseThisDevice() const {
    const Server self = manager_.SelfServer();
    return self && self != manager_.PrimaryServer() && HasSyncedItems();
}

void ServerChoice::SetPageOpen(bool isOpen) {
    manager_.SetPageOpen(isOpen);
    if (isOpen) OnPresentServerUsed();
    emit primaryServerChanged();  // `closedServer` may be another one
}

/// The user has opened a page or plays something. A server that was selected before, and answers only now, would end
/// that. It may still take over where there is no other server, and needs no more than the consent of the user when it
/// is the present one.
void ServerChoice::OnPresentServerUsed() {
    const Server present = manager_.PrimaryServer();
    if (present && present->id != selectedId_) selection_.End();
}

void ServerChoice::BrowseThisDevice() { manager_.RevertToSelfServer(); }

Async::Task<> ServerChoice::RefreshDevicesAsync() {
    // At Tavu's end the search is canceled, which must not cancel the callers: they may be waiting for other things,
    // too.
    if (auto* finder = IServerFinder::Current()) co_await AwaitAndIgnoreCancellation(finder->RefreshAsync());
}

void ServerChoice::LookForServers() {
    servers_->Arrange();
    LogExceptionIfFaulted(LookForServersAsync(Token()));
}

/// Begins after the panel has opened, so that the list does not slide in and grow at the same time.
Async::Task<> ServerChoice::LookForServersAsync(std::stop_token token) {
    co_await Async::Clock::Current().DelayAsync(std::chrono::seconds(1), token);
    if (auto* finder = IServerFinder::Current()) co_await AwaitAndIgnoreCancellation(finder->LookForServersAsync());
}

void ServerChoice::SelectServer(const QString& id) {
    const auto server = manager_.FindServer(id);
    const bool isSettled = server && server == manager_.PrimaryServer() && server->IsAvailable();
    // The present server may only have stood in for another one; now it is the user's choice.
    if (isSettled) manager_.SetPrimaryServer(server, PrimaryServerChangeReason::Picker, "user selection");
    LogExceptionIfFaulted(TrySetPrimaryServerAsync(isSettled ? nullptr : server));
}

void ServerChoice::AddServer() { LogExceptionIfFaulted(AddServerAsync()); }

Async::Task<> ServerChoice::AddServerAsync() {
    const Server added = co_await Async::Make<ConnectionPopup>(tr("Add a new server"))->ShowAsync(Token());
    if (added) SelectServer(added->id);
}

void ServerChoice::OpenClosedServer() {
    if (const auto* server = ClosedServer()) LogExceptionIfFaulted(TrySetPrimaryServerAsync(server->Shown()));
}

Async::Task<> ServerChoice::TrySetPrimaryServerAsync(Server server) {
    const ProgressBarScope busy(dynamic_cast<IProgressBarControl*>(PageNavigation::Current()));
    const auto selection = selection_.Begin();
    selectedId_ = server ? server->id : QString();
    if (server) co_await SelectServerAsync(server, selection).Ended();
    emit primaryServerChanged();  // also when the server is the old one: the list may show the new choice already
}

Async::Task<> ServerChoice::SelectServerAsync(Server server, std::stop_token selection) {
    // The server may have come back since its last test. Where a relay or the user's consent is missing, a test does
    // not help.
    if (!server->IsAvailable() && !IsNewRelayConnectionRequiredFor(*server) && !IsClosedByUser(*server))
        co_await server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, selection);
    Async::ThrowIfCanceled(selection);  // a canceled test just ends
    const auto* row = servers_->Find(server->id);
    if (row && !row->UnavailabilityReason().isEmpty())
        co_return Toast::Show({.type = MessageType::Error, .content = ExplainFailure(*server)});
    const bool isNameRefused =
        !server->IsAvailable() && co_await server->IsDnsRebindingProtectionPreventingConnectionAsync();
    Async::ThrowIfCanceled(selection);
    if (isNameRefused) co_return co_await ExplainDnsRebindingProtectionAsync(server->ActiveConnection());
    logLog.Info("Attempting to set {0} as primary server", server->name);
    if (IsNewRelayConnectionRequiredFor(*server) && !co_await ActivateRelayConnectionAsync(server, selection))
        co_return;

    const auto connection = server->ActiveConnection();
    const bool isInsecure =
        connection && !IsSecure(*connection) && !AllowDowngradeToInsecureConnection(*server, *connection);
    if (isInsecure || IsClosedByUser(*server)) {
        const auto setting = co_await Dialogs::AskAsync(AllowDowngradeToInsecureConnectionDialog(*server));
        if (setting == AutoDowngradeToInsecureConnection::Invalid) co_return;
        if (IsOpenedBy(*server, setting)) co_return co_await OpenInsecurelyAsync(server, setting, selection);
        auto& preferences = *Preferences::Current();
        if (preferences.AreProtectedPreferencesAvailable() && setting < preferences.AllowInsecureConnections())
            preferences.AllowInsecureConnections.Set(setting);
        const QString distance = ExplainDistance(*server);
        if (setting == AutoDowngradeToInsecureConnection::OnSameNetwork && !distance.isEmpty())
            Toast::Show({.content = distance});
        co_return manager_.DeclineInsecureServer(server->id);
    }
    co_await UseServerAsync(server, selection);
}

/// Whether the server has an owner is known only now that it can be used.
Async::Task<> ServerChoice::UseServerAsync(Server server, std::stop_token selection) {
    if (server->id != manager_.PrimaryServerId() && co_await CanClaimServerAsync(server, selection))
        co_await Async::Make<ServerClaimingPopup>(server)->ShowAsync(selection);
    if (!manager_.SetPrimaryServer(server, PrimaryServerChangeReason::Picker, "user selection"))
        Toast::Show({.type = MessageType::Error, .content = ExplainFailure(*server)});
}

/// Nobody gives up security for a server that does not open all the same, so the setting is stored only when it does.
/// Until then the search counts as under way, so that no other server takes the place of this one. A restricted user
/// may not change the setting of the home: that answer holds until another user signs in, or Tavu ends.
Async::Task<> ServerChoice::OpenInsecurelyAsync(Server server, AutoDowngradeToInsecureConnection setting,
                                                std::stop_token selection) {
    auto search = manager_.BeginServerDiscovery();
    const bool isForAll = Preferences::Current()->AreProtectedPreferencesAvailable();
    // Also when the user chooses another server meanwhile, but not when the setting changes.
    std::optional restored = qScopeGuard([setting, before = allowInsecureConnections.exchange(setting)] {
        auto tried = setting;
        allowInsecureConnections.compare_exchange_strong(tried, before);
    });
    co_await server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::OneIsActive, selection);
    Async::ThrowIfCanceled(selection);
    if (manager_.CanBePrimaryServer(*server)) {
        restored->dismiss();
        if (isForAll) Preferences::Current()->AllowInsecureConnections.Set(setting);
        co_return co_await UseServerAsync(server, selection);
    }
    const QString failure = ExplainFailure(*server);
    restored.reset();
    search.reset();
    Toast::Show({.type = MessageType::Error, .content = failure});
    manager_.DeclineInsecureServer(server->id);
}

Async::Task<bool> ServerChoice::ActivateRelayConnectionAsync(Server server, std::stop_token token) {
    logLog.Crumb(TavuEventLevel::Debug, "Starting relay connection for {0}...", server->name);
    if (!IsNewRelayConnectionRequiredFor(*server)) co_return true;
    const bool isThere = co_await StartRelayForServerAsync(server, token);
    if (isThere) ExplainRelay();
    else
        Toast::Show({.type = MessageType::Error,
                     .content = tr("Could not establish relay connection to %1").arg(server->name)});
    co_return isThere;
}

}  // namespace Tavu
