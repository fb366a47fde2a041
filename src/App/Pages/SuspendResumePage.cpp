#include "SuspendResumePage.h"

#include "ServerReturn.h"

#include <App/Pages/Navigation/NavigationObjects.h>
#include <App/Pages/Navigation/NavigationParameterState.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <App/Popups/Dialogs.h>
#include <App/Popups/Toast.h>
#include <Async/Thread.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Storage/FileStorage.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Library/ItemDetails.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

using TavuNet::LogExceptionIfFaulted;
using TavuNet::LogExceptionIfThrown;
using TavuNet::SavedAny;
using TavuNet::SavedDictionary;
using TavuNet::TavuServerManager;

namespace Tavu {

namespace {

constexpr auto DataSourceKey = "DataSource";
constexpr auto ParameterKey = "Parameter";

/// The device on whose connection it happened; null when nobody noted it.
std::shared_ptr<TavuNet::TavuDevice> GetDevice(const std::exception_ptr& failure) {
    const auto* manager = TavuServerManager::Current();
    try {
        std::rethrow_exception(failure);
    } catch (const TavuNet::TavuHttpException& exception) {
        return exception.connection ? manager->FindDevice(exception.connection->DeviceId()) : nullptr;
    } catch (...) {
        return nullptr;
    }
}

/// From which the page has its data.
std::shared_ptr<TavuNet::TavuServer> ServerBehind(const std::optional<NavigationParameter>& parameter) {
    const auto* manager = TavuServerManager::Current();
    const auto item = parameter ? GetItem(*parameter) : nullptr;
    return item && item->Client() ? manager->FindServer(TavuNet::TavuClient::FromItem(*item)->DeviceId())
                                  : manager->PrimaryServer();
}

/// The server may be away, or was when it was asked.
bool IsUnanswered(const std::exception_ptr& failure) {
    return TavuNet::IsOrComesOf<TavuNet::HttpRequestException>(failure) || TavuNet::IsTimeoutException(failure);
}

/// With the server's name in place of its host, which people need not know.
QString Explain(const std::exception_ptr& failure, const TavuNet::TavuServer* server) {
    QString text = QString::fromStdString(TavuNet::GetMessage(failure));
    if (server && !server->name.isEmpty())
        for (const auto& connection : server->Connections()) text.replace(connection->address.host(), server->name);
    return text;
}

/// It asks for something particular on the page, which another one has not.
bool HasContext(const NavigationParameter& parameter) {
    const auto* more = std::any_cast<TavuItemPageNavigationParams>(&parameter);
    return more && more->additionalContext.has_value();
}

void LogItem(QLatin1StringView page, const NavigationParameter& parameter) {
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    const auto* item = std::any_cast<Item>(&parameter);
    if (!item || !*item || !(*item)->Client())
        return TavuNet::CrashReportHelper::LeaveBreadCrumb("[{0}] - No associated item", page);
    const char* origin = (*item)->IsItemFromSecondaryServer() ? "secondary" : "primary";
    TavuNet::CrashReportHelper::LeaveBreadCrumb("[{0}] - Associated item is from {1} server", page, origin);
}

}  // namespace

SuspendResumePageBase::~SuspendResumePageBase() {
    if (dataSource_ && dataSource_->Page() == this) dataSource_->SetPage(nullptr);
}

bool SuspendResumePageBase::IsOpenedWith(const NavigationParameter& parameter) const {
    if (!parameter_ || HasContext(parameter) || HasContext(*parameter_)) return false;
    const auto item = GetItem(parameter);
    const auto ownItem = GetItem(*parameter_);
    return item && ownItem ? *item == *ownItem : !parameter.has_value() && !parameter_->has_value();
}

QString SuspendResumePageBase::OpenedAddress() const {
    const auto item = parameter_ ? GetItem(*parameter_) : nullptr;
    return item ? TavuNet::StripQueryString(item->Address()) : QString();
}

void SuspendResumePageBase::CreateState(const QString& parameterKey) {
    auto provided = ProvideDataSource();
    SetDataSource(provided ? std::move(provided) : MakeDataSource());
    parameter_ = NavigationObjects::Checkout(parameterKey);
    isNew_ = true;
    LogItem(ClassName(), *parameter_);
}

void SuspendResumePageBase::LoadState(NavigationMode mode) {
    PageBase::LoadState(mode);
    dataSource_->SetPage(this);
    FollowLossOfPrimaryServer();
    const bool isNew = std::exchange(isNew_, false);
    LogExceptionIfThrown([&] { isNew ? dataSource_->OnPageLoading(*parameter_) : OnResumedState(); });
    isLoadWanted_ = isNew || !dataSource_->IsDataLoaded();
}

void SuspendResumePageBase::OnNavigatedTo(NavigationMode mode) {
    PageBase::OnNavigatedTo(mode);
    if (IsPageLoaded()) LogExceptionIfFaulted(LoadAsync());
    dataSource_->OnNavigatedTo(mode);
}

void SuspendResumePageBase::OnNavigatedFrom(NavigationMode mode) {
    PageBase::OnNavigatedFrom(mode);
    LogExceptionIfThrown([&] { dataSource_->OnSaveState(); });
    dataSource_->OnNavigatedFrom(mode);
}

void SuspendResumePageBase::OnPageActivated() {
    PageBase::OnPageActivated();
    if (!isLoadWanted_ && dataSource_->IsDataLoaded()) ReportVisit();
    LogExceptionIfFaulted(LoadAsync());
    dataSource_->OnPageActivated();
}

void SuspendResumePageBase::OnPageDeactivated() {
    PageBase::OnPageDeactivated();
    dataSource_->OnPageDeactivated();
}

void SuspendResumePageBase::OnAppResumed() {
    PageBase::OnAppResumed();
    dataSource_->OnAppResumed();
}

void SuspendResumePageBase::OnResumedState() {
    PageBase::OnResumedState();
    dataSource_->OnResumedState();
}

void SuspendResumePageBase::RegisterSavedForm() { SavedAny::Register<NavigationParameterState>(); }

SavedDictionary SuspendResumePageBase::SaveState() const {
    if (IsInPage()) LogExceptionIfThrown([&] { dataSource_->OnSaveState(); });
    SavedDictionary state{{DataSourceKey, SaveDataSource()}};
    const auto parameter = parameter_ ? ToState(*parameter_) : std::nullopt;
    if (parameter) state.emplaceBack(ParameterKey, SavedAny(*parameter));
    return state;
}

bool SuspendResumePageBase::RestoreState(const SavedDictionary& state) {
    if (const auto* parameter = Find<NavigationParameterState>(state, ParameterKey))
        parameter_ = ToNavigationParameter(*parameter);
    auto dataSource = ProvideDataSource();  // who keeps it knows best
    const auto saved = std::ranges::find(state, QString(DataSourceKey), &SavedDictionary::value_type::first);
    if (!dataSource && saved != state.end()) dataSource = RestoreDataSource(saved->second);
    isNew_ = !dataSource && parameter_.has_value();
    if (isNew_) dataSource = MakeDataSource();
    if (dataSource) SetDataSource(std::move(dataSource));
    return dataSource_ != nullptr;
}

void SuspendResumePageBase::OnRestoredBehind() {
    dataSource_->SetPage(this);
    dataSource_->PageAndSubPageScope();
}

/// Follows it for good: what began while the user was here may end when he is not.
void SuspendResumePageBase::SetDataSource(std::shared_ptr<PageDataSource> dataSource) {
    dataSource_ = std::move(dataSource);
    const auto follow = [&](auto signal, auto hook) {
        connect(dataSource_.get(), signal, this,
                [this, hook](const auto&... news) { LogExceptionIfThrown([&] { (this->*hook)(news...); }); });
    };
    using Page = SuspendResumePageBase;
    follow(&BindableBase::loadingOutOfBand, &Page::OnLoadingStateOutOfBand);
    follow(&BindableBase::loadedOutOfBand, &Page::OnLoadedStateOutOfBand);
    follow(&BindableBase::errorLoadingOutOfBand, &Page::OnLoadedStateOutOfBandError);
}

Async::Task<> SuspendResumePageBase::LoadAsync() {
    if (!isLoadWanted_ || isLoading_) co_return;
    const QScopedValueRollback loading(isLoading_, true);
    dataSource_->SetLoadFailed(false);
    std::stop_token token;
    // Who goes back off the page ends its load. He may come forward again before that is over.
    while (std::exchange(isLoadWanted_, false) && IsInPage()) {
        token = dataSource_->PageAndSubPageScope().Token();
        const Work work = [this, token] {
            return parameter_ ? dataSource_->LoadStateAsync(*parameter_, token) : dataSource_->RefreshStateAsync(token);
        };
        co_await GetStateAsync(work, {&SuspendResumePageBase::OnLoadingState, &SuspendResumePageBase::OnDataLoaded,
                                      &SuspendResumePageBase::OnLoadedStateError});
        if (!token.stop_requested()) break;
    }
    dataSource_->SetLoadFailed(!dataSource_->IsDataLoaded());
}

void SuspendResumePageBase::OnDataLoaded() {
    isLoadWanted_ = false;
    LogExceptionIfThrown([&] { dataSource_->OnLoadedState(); });
    ReportVisit();
    OnLoadedState();
}

/// Of the pages in the shell only.
void SuspendResumePageBase::ReportVisit() const {
    if (!IsTavuShell()) LogExceptionIfThrown([&] { ReportPageNavigation(); });
}

Async::Task<> SuspendResumePageBase::RefreshAsync() {
    co_await PageBase::RefreshAsync();
    if (!IsInPage()) co_return;
    if (!dataSource_->IsDataLoaded()) {
        isLoadWanted_ = true;
        co_return co_await LoadAsync();
    }
    const std::stop_token token = dataSource_->PageAndSubPageScope().Token();
    const Work work = [this, token] { return dataSource_->RefreshStateAsync(token); };
    co_await GetStateAsync(work, {&SuspendResumePageBase::OnRefreshingState, &SuspendResumePageBase::OnRefreshedState,
                                  &SuspendResumePageBase::OnRefreshedStateError});
}

Async::Task<> SuspendResumePageBase::GetStateAsync(Work work, Hooks hooks) {
    std::exception_ptr failure;
    bool isAgain = false, wasBack = false;
    do {
        const ServerReturn back(ServerBehind(parameter_));
        LogExceptionIfThrown([&] { (this->*hooks.begin)(); });
        failure = co_await TryAsync(work, failure);
        if (Token().stop_requested()) co_return;  // nobody has this page any more, and what it works with may have gone
        LogExceptionIfThrown([&] { (this->*(failure ? hooks.error : hooks.end))(); });
        if (!failure) break;
        // It may have been asked at an address where it is no more, or while it was away for a moment. Once that
        // explains the failure.
        const bool isBack = !wasBack && (back.HasHappened() || co_await IsThereAsync(failure));
        wasBack = wasBack || isBack;
        isAgain = isBack && IsInPage() && !TavuNet::IsOperationCanceledException(failure);
        if (!isAgain) isAgain = co_await RecoverAsync(failure);
    } while (isAgain);
}

/// Null when it worked.
Async::Task<std::exception_ptr> SuspendResumePageBase::TryAsync(Work work, std::exception_ptr lastFailure) {
    try {
        if (lastFailure && !co_await CanRetryAsync(lastFailure)) co_return lastFailure;
        const ProgressBarScope busy(this);
        // The data ends its requests when its last owner lets go. This run keeps the page until then, so the page must
        // not go on owning the data when nobody has the page any more.
        const std::stop_callback letGo(Token(), [this] {
            dataSource_ = std::shared_ptr<PageDataSource>(dataSource_->KeepAlive(), dataSource_.get());
        });
        co_await work();
        co_return nullptr;
    } catch (...) {
        const auto failure = std::current_exception();
        if (!TavuNet::IsOperationCanceledException(failure))
            TavuNet::TavuTrace::Error("[{0}] - Loading state threw {1}: {2}", ClassName(),
                                      TavuNet::GetInnerExceptionChainText(failure), TavuNet::GetMessage(failure));
        co_return failure;
    }
}

Async::Task<bool> SuspendResumePageBase::CanRetryAsync(std::exception_ptr failure) {
    const auto device = GetDevice(failure);
    if (!device) co_return true;
    const std::stop_token lifetime = TavuServerManager::Current()->AppLifetimeCancellationToken();
    co_return co_await device->TryTestConnectionsAsync(TavuNet::TestForce::Always,
                                                       TavuNet::TavuDevice::TestUntil::OneIsActive, lifetime);
}

/// After a request that got no answer: the server has one now.
Async::Task<bool> SuspendResumePageBase::IsThereAsync(std::exception_ptr failure) {
    const auto server = ServerBehind(parameter_);
    if (!server || !IsInPage() || !IsUnanswered(failure)) co_return false;
    const ProgressBarScope busy(this);
    co_return co_await server->IsReachableAsync(PageScope().Token());
}

/// Whether to try again.
Async::Task<bool> SuspendResumePageBase::RecoverAsync(std::exception_ptr failure) {
    if (TavuNet::IsOrComesOf<TavuNet::ItemGoneException>(failure)) {
        Toast::Show({.content = QString::fromStdString(TavuNet::GetMessage(failure))});
        dataSource_->LeaveGone();
        co_return false;
    }
    if (!IsInPage() || TavuNet::IsOperationCanceledException(failure)) co_return false;
    if (TavuNet::IsOrComesOf<FileStorageException>(failure)) {
        enum class Outcome { Home };
        co_await Dialogs::AskAsync<Outcome>({.name = "MusicPlayerStateReadErrorDialog",
                                             .title = tr("Error reading stored playlist"),
                                             .content = QString::fromStdString(TavuNet::GetMessage(failure)),
                                             .commands = {{tr("Home"), Outcome::Home}},
                                             .defaultOutcome = Outcome::Home,
                                             .meaning = PageScope().Token()});
        if (IsInPage()) GoHome();
        co_return false;
    }
    const ServerReturn back(ServerBehind(parameter_));
    if (TavuNet::IsOrComesOf<TavuNet::HttpRequestException>(failure))
        co_await OnPrimaryServerConnectivityLostAsync().Ended();
    if (back.HasHappened()) co_return IsInPage();
    co_return co_await AskToRetryAsync(tr("Connection error"), failure);
}

Async::Task<bool> SuspendResumePageBase::AskToRetryAsync(QString title, std::exception_ptr failure, Attempt attempt) {
    if (!IsInPage()) co_return false;
    using enum PageLoadingErrorDialogOutcome;
    // There is nothing behind the home page.
    const bool isHome = Kind() == NavigationPage::Home;
    const auto other = isHome ? std::pair(tr("Cancel"), Cancel) : std::pair(tr("Back"), Back);
    const auto server = ServerBehind(parameter_);
    ServerReturn back(server, PageScope().Token());
    const bool isMaybeBack = attempt == Attempt::First && IsUnanswered(failure);
    back.Ask(server, isMaybeBack ? std::optional(std::chrono::seconds(0)) : std::nullopt);
    const auto outcome = co_await Dialogs::AskAsync<PageLoadingErrorDialogOutcome>(
        {.name = isHome ? "MainPageConnectionErrorDialog" : "PageLoadingErrorDialog",
         .title = title,
         .content = Explain(failure, server.get()),
         .commands = {{tr("Retry"), Retry}, other},
         .defaultOutcome = Cancel,
         .meaning = back.Token()});
    if (outcome == Back) GoBack();
    co_return outcome == Retry || (back.HasHappened() && IsInPage());
}

}  // namespace Tavu
