#include "TavuShell.h"

#include <App/Pages/NavigationHelper.h>
#include <App/Views/Home/MainPage.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Tracing/ExceptionText.h>

namespace Tavu {

using TavuNet::TavuServerManager;

namespace {

const QString innerFrameKey = QStringLiteral("InnerFrame");

/// After it has stood there for that long, a page may be out of date.
constexpr std::chrono::minutes refreshPeriod{15};

}  // namespace

TavuShell::~TavuShell() = default;

void TavuShell::OnNavigatedTo(NavigationMode mode) {
    SuspendResumePage::OnNavigatedTo(mode);
    if (innerFrame_) return;
    userId_ = TavuServerManager::Current()->MyTavuAccount().id;
    connect(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, this, [this] {
        SetupInitialNavigation();
        emit isLockedChanged();
    });
    SetupInitialNavigation();
}

bool TavuShell::IsLocked() const { return TavuServerManager::Current()->MyTavuAccount().isLocked; }

void TavuShell::SetupInitialNavigation() {
    const auto& account = TavuServerManager::Current()->MyTavuAccount();
    if (innerFrame_ || account.isLocked) return;
    innerFrame_ = Async::Make<PageFrame>();
    connect(innerFrame_.get(), &PageFrame::navigated, this, &TavuShell::OnPageChanged);
    if (auto* suspension = SuspensionManager::Current()) {
        if (account.id != userId_) suspension->UnregisterFrame(innerFrameKey);  // the pages are those of somebody else
        suspension->RegisterFrame(innerFrame_, innerFrameKey);
    }
    if (!innerFrame_->CurrentPage()) innerFrame_->Navigate(*NavigationHelper::ToPageType<MainPage>());
    emit innerFrameChanged();
}

void TavuShell::OnDropped() {
    SuspendResumePage::OnDropped();
    if (auto* suspension = SuspensionManager::Current()) suspension->UnregisterFrame(innerFrameKey);
}

void TavuShell::OnPageChanged() {
    DataSource().OnPageChanged(innerFrame_->CurrentPage());
    TavuNet::LogExceptionIfFaulted(RefreshNowAndThenAsync(pageTime_.Begin()));
}

Async::Task<> TavuShell::RefreshNowAndThenAsync(std::stop_token page) {
    while (true) {
        co_await TavuNet::connectionClock->DelayAsync(refreshPeriod, page);
        if (TavuNet::HasLocalConnectivity() && DataSource().IsShellMenuVisible())
            TavuNet::LogExceptionIfFaulted(DataSource().RefreshStateAsync(PageRefreshReason::FullRefresh));
    }
}

void TavuShell::RefreshPage() {
    if (DataSource().IsMainPage() || !innerFrame_)
        return TavuNet::LogExceptionIfFaulted(DataSource().RefreshStateAsync(PageRefreshReason::FullRefresh));
    if (auto* page = innerFrame_->CurrentPage()) TavuNet::LogExceptionIfFaulted(page->RefreshAsync());
}

}  // namespace Tavu
