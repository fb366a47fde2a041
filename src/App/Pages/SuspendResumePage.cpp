#include "SuspendResumePage.h"

#include <App/Pages/Navigation/NavigationObjects.h>
#include <App/Pages/Navigation/NavigationParameterState.h>
#include <App/Pages/Navigation/PageFrame.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Net/Http/Paths.h>
#include <Net/Model/TavuItem.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

using TavuNet::LogExceptionIfFaulted;
using TavuNet::LogExceptionIfThrown;
using TavuNet::SavedAny;
using TavuNet::SavedDictionary;

namespace Tavu {

namespace {

constexpr auto DataSourceKey = "DataSource";
constexpr auto ParameterKey = "Parameter";

/// The parameter asks for something particular on the page, so another visit for the same item may show something else.
bool HasContext(const NavigationParameter& parameter) {
    const auto* more = std::any_cast<TavuItemPageNavigationParams>(&parameter);
    return more && more->additionalContext.has_value();
}

void LogItem(QLatin1StringView page, const NavigationParameter& parameter) {
    using Item = std::shared_ptr<TavuNet::TavuItem>;
    const auto* item = std::any_cast<Item>(&parameter);
    if (!item || !*item || !(*item)->Client()) return TavuNet::Log(page).Crumb("No associated item");
    const char* origin = (*item)->IsItemFromSecondaryServer() ? "secondary" : "primary";
    TavuNet::Log(page).Crumb("Associated item is from {0} server", origin);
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
    FollowConnections();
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
    auto dataSource = ProvideDataSource();  // whoever owns the data has its latest state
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

/// These connections outlast a visit: a load that began during the visit may end after it.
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
    // Going back from the page cancels its load. The user may come forward again before the canceled load has ended.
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

/// Reports visits to the pages in the shell, not to the shell.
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

}  // namespace Tavu
