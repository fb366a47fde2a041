#include "TavuShell.h"

#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pictures/TranscodedImageSource.h>
#include <App/Popups/FlyoutContainer.h>
#include <App/Views/Servers/ServerPickerDataSource.h>
#include <App/Views/Settings/PreferencesPageDataSource.h>
#include <App/Window/AcceleratorDispatcher.h>
#include <App/Window/WindowState.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

#include <QKeyEvent>

namespace Tavu {

using TavuNet::TavuServerManager;

namespace {

const QString innerFrameKey = QStringLiteral("InnerFrame");

/// A page that was open for that long may be out of date.
constexpr std::chrono::minutes refreshPeriod{15};

constexpr int pageKeyPriority = 10;

}  // namespace

TavuShell::~TavuShell() = default;

void TavuShell::OnNavigatedTo(NavigationMode mode) {
    SuspendResumePage::OnNavigatedTo(mode);
    if (innerFrame_) return;
    userId_ = TavuServerManager::Current()->MyTavuAccount().id;
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::myTavuAccountChanged, this, [this] {
        SetupInitialNavigation();
        emit isLockedChanged();
    });
    SetupInitialNavigation();
}

bool TavuShell::IsLocked() const { return TavuServerManager::Current()->MyTavuAccount().isLocked; }

bool TavuShell::IsMainPage() const {
    const auto* page = innerFrame_ ? innerFrame_->CurrentPage() : nullptr;
    return page && page->Kind() == NavigationPage::Home;
}

void TavuShell::SetupInitialNavigation() {
    const auto& account = TavuServerManager::Current()->MyTavuAccount();
    if (innerFrame_ || account.isLocked) return;
    innerFrame_ = Async::Make<PageFrame>();
    connect(innerFrame_.get(), &PageFrame::navigated, this, &TavuShell::OnPageChanged);
    auto* suspension = SuspensionManager::Current();
    if (account.id != userId_) suspension->UnregisterFrame(innerFrameKey);  // the saved pages are those of another user
    suspension->RegisterFrame(innerFrame_, innerFrameKey);
    if (!innerFrame_->CurrentPage()) innerFrame_->Navigate(*NavigationHelper::ToPageType(NavigationPage::Home));
    connect(&DataSource().Menu(), &NavBarSectionsDataSource::sectionsChanged, this, &TavuShell::ShowPlaceInMenu);
    emit innerFrameChanged();
}

void TavuShell::OnDropped() {
    SuspendResumePage::OnDropped();
    if (innerFrame_) innerFrame_->Close();
    SuspensionManager::Current()->UnregisterFrame(innerFrameKey);
}

void TavuShell::RegisterPageScope(Async::Scope& scope) {
    SuspendResumePage::RegisterPageScope(scope);
    AcceleratorDispatcher::Current()->RegisterAcceleratorKeyActivatedEventsObserver(
        scope.Context(), pageKeyPriority, [this](const QKeyEvent& event) { return OnKey(event); });
    connect(PopupHost::Current(), &PopupHost::homeRequested, scope.Context(), [this] { GoHome(); });
}

void TavuShell::OnPageChanged() {
    // Signing in or out in the settings opens the home page behind them, and the settings stay open.
    if (!IsMainPage() || !PreferencesPageDataSource::Shown()) CloseFlyouts();
    const PageChrome& chrome = innerFrame_->CurrentPage()->Chrome();
    connect(&chrome, &PageChrome::sectionChanged, this, &TavuShell::ShowPlaceInMenu, Qt::UniqueConnection);
    connect(&chrome.Trail(), &PageTrail::placesChanged, this, &TavuShell::ShowPlaceInMenu, Qt::UniqueConnection);
    connect(&chrome, &PageChrome::refreshOfAllRequested, this, &TavuShell::RefreshAll, Qt::UniqueConnection);
    connect(&chrome, &PageChrome::searchBoxRequested, this, &TavuShell::searchBoxRequested, Qt::UniqueConnection);
    connect(&chrome, &PageChrome::searchRequested, this, &TavuShell::Search, Qt::UniqueConnection);
    connect(&chrome, &PageChrome::backgroundArtChanged, this, &TavuShell::LogBackgroundArt, Qt::UniqueConnection);
    WindowState::OnPageChanged(chrome.GetTitleBar() != PageChrome::TitleBar::Above);
    ShowPlaceInMenu();
    LogBackgroundArt();
    DataSource().Refresh().OnPageChanged();
    emit pageChanged();
    TavuNet::LogExceptionIfFaulted(RefreshNowAndThenAsync(pageTime_.Begin()));
}

/// Selects the current page in the menu. A page without an entry of its own belongs to the place where its trail
/// begins, which may be in no library of this menu, or else to the page from which the user came.
void TavuShell::ShowPlaceInMenu() {
    auto& menu = DataSource().Menu();
    for (const PageBase* page = innerFrame_->CurrentPage(); page; page = innerFrame_->PageBefore(*page)) {
        if (menu.CurrentPageChanged(page->Kind(), page->Chrome().Section())) return;
        const auto& trail = page->Chrome().Trail().Places();
        if (trail.empty() || (!trail.front().StaticPageType() && !trail.front().IsSection())) continue;
        if (!menu.CurrentPageChanged(trail.front().StaticPageType(), trail.front().SectionInMenu()))
            menu.SelectNothing();
        return;
    }
}

void TavuShell::LogBackgroundArt() {
    const QString before = std::exchange(backgroundArt_, innerFrame_->CurrentPage()->Chrome().BackgroundArt());
    if (backgroundArt_ == before) return;
    const auto address = [](const QString& art) {
        return art.isEmpty() ? QString("our own art") : TranscodedImageSource::FromKey(art).address;
    };
    TavuNet::Log("BackgroundArtFacet").Verbose("Fading from {0} to {1}", address(before), address(backgroundArt_));
}

Async::Task<> TavuShell::RefreshNowAndThenAsync(std::stop_token page) {
    while (true) {
        co_await Async::Clock::Current().DelayAsync(refreshPeriod, page);
        const bool isMenuVisible = innerFrame_->CurrentPage()->Chrome().Menu() != PageChrome::MenuState::Hidden;
        if (TavuNet::HasLocalConnectivity() && isMenuVisible) RefreshAll();
    }
}

void TavuShell::RefreshAll() {
    TavuNet::LogExceptionIfFaulted(DataSource().Refresh().RefreshStateAsync(PageRefreshReason::FullRefresh));
}

void TavuShell::RefreshPage() {
    if (innerFrame_ && innerFrame_->CurrentPage()) innerFrame_->CurrentPage()->OnRefreshPress();
}

void TavuShell::ShowPrimaryServerList() {
    TavuNet::LogExceptionIfFaulted(FlyoutContainer::DisplayFlyoutAsync(
        Async::Make<ServerPickerDataSource>(DataSource().Servers()), {}, PageScope().Token()));
}

void TavuShell::ShowPreferences() { PreferencesPageDataSource::Show({}, PageScope().Token()); }

void TavuShell::ShowPreferences(PreferencesPageSection section) {
    TavuNet::Log("WindowsAppCore")
        .Crumb(TavuNet::TavuEventLevel::Verbose, "Open {0} preferences page section", TavuNet::EnumName(section));
    PreferencesPageDataSource::Show(section, PageScope().Token());
}

void TavuShell::ShowAccount() {
    if (!DataSource().ChooseUser()) ShowPreferences(PreferencesPageSection::MyTavu);
}

void TavuShell::CloseFlyouts() {
    FlyoutContainer::CloseFlyouts();
    SetProperty(isMenuOpen_, false, &TavuShell::isMenuOpenChanged);
}

bool TavuShell::OnBackPress() {
    if (const auto& popup = PopupHost::Current()->Top()) return popup->OnBackPress();
    if (isMenuOpen_) {
        CloseFlyouts();
        return true;
    }
    return innerFrame_ && innerFrame_->CurrentPage() && innerFrame_->CurrentPage()->OnBackPress();
}

bool TavuShell::IsPageCovered() const { return isMenuOpen_ || FlyoutContainer::Shown(); }

bool TavuShell::OnForwardPress() {
    return !IsPageCovered() && innerFrame_ && innerFrame_->CurrentPage() &&
           innerFrame_->CurrentPage()->OnForwardPress();
}

/// The shortcuts of all pages. A key that is held down counts once.
bool TavuShell::OnKey(const QKeyEvent& event) {
    PageBase* page = innerFrame_ ? innerFrame_->CurrentPage() : nullptr;
    if (!page) return false;
    if (!IsPageCovered() && page->OnAcceleratorKeyActivated(event)) return true;
    if (event.type() != QEvent::KeyPress || event.isAutoRepeat()) return false;
    const auto modifiers = event.modifiers() & ~Qt::KeypadModifier;
    switch (event.key()) {
        case Qt::Key_Escape: return !modifiers && (OnBackPress() || WindowState::LeaveFullScreenWithEscape());
        case Qt::Key_Backspace:
        case Qt::Key_Back: return !modifiers && OnBackPress();
        case Qt::Key_Left: return modifiers == Qt::AltModifier && OnBackPress();
        case Qt::Key_Forward: return !modifiers && OnForwardPress();
        case Qt::Key_Right: return modifiers == Qt::AltModifier && OnForwardPress();
        case Qt::Key_F5:
        case Qt::Key_Refresh:
        case Qt::Key_Reload:
            if (IsPageCovered()) return false;
            RefreshPage();
            return true;
        case Qt::Key_F12:
        case Qt::Key_HomePage:
            if (FlyoutContainer::Shown()) return false;
            CloseFlyouts();
            CancelPlayRequests();  // nothing else cancels one that was made on the home page
            page->GoHome();
            return true;
        default: return false;
    }
}

}  // namespace Tavu
