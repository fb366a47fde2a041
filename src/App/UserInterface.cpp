#include "UserInterface.h"

#include "Pictures/ShadowProvider.h"
#include "Views/Account/SplashScreenPage.h"
#include "Views/Rating/RateReminder.h"
#include "Views/RegisterPages.h"
#include "Views/Shell/TavuShell.h"
#include "Window/ApplicationLook.h"
#include "Window/IdleInhibitor.h"
#include "Window/ScreenReaders.h"
#include "Window/SecretFields.h"
#include "Window/ShaderCache.h"
#include "Window/WindowState.h"

#include <App/Pages/Navigation/NavigationHelper.h>
#include <Core/Application/AppCore.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Foundation/Texts/HelpPages.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Desktop/ScreenSaver.h>
#include <Platform/Storage/DataProtection.h>
#include <Platform/Storage/Folders.h>

#include <QDesktopServices>
#include <QGuiApplication>
#include <QQmlComponent>
#include <QQuickWindow>

#include <stdexcept>

namespace Tavu {

namespace {

const QString rootFrameKey = QStringLiteral("AppFrame");

/// Loading the QML files of a page takes as long as creating its items. A thread of the QML engine does it ahead of
/// time, while the main thread is busy with something else.
void ReadAhead(QQmlEngine& engine, std::initializer_list<const char*> files) {
    for (const char* file : files)
        new QQmlComponent(&engine, QString("qrc:/qt/qml/Tavu/App/") + file, QQmlComponent::Asynchronous, &engine);
}

QString FindSyncedFile(const QString& serverPath) {
    const auto* storage = SyncStorage::Current();
    return SyncListManager::IsOwnerSignedIn() ? storage->TryGetFile(serverPath).value_or(QString()) : QString();
}

enum class KeyringAnswer { Unlock, NotNow };

/// Asks whether to unlock the desktop's keyring, before any user is signed in. The keyring then shows its own dialog,
/// which closes when `token` stops.
Async::Task<> OfferToUnlockKeyringAsync(std::stop_token token) {
    using enum KeyringAnswer;
    const auto wait = AppCore::Current() ? AppCore::Current()->WaitForUser() : nullptr;
    const auto answer = co_await Dialogs::AskAsync(
        Question<KeyringAnswer>{.name = "UnlockKeyringDialog",
                                .title = QObject::tr("Your keyring is locked"),
                                .content = QObject::tr("Tavu keeps your sign-in there. Unlock it to stay signed in."),
                                .commands = {{QObject::tr("Unlock"), Unlock}, {QObject::tr("Not now"), NotNow}},
                                .defaultOutcome = NotNow,
                                .isForAnybody = true});
    if (answer == Unlock) co_await Platform::DataProtection::UnlockAsync(token);
}

std::unique_ptr<QQuickWindow> MakeWindow(QQmlEngine& engine, const QUrl& file, const QVariantMap& properties) {
    QQmlComponent component(&engine, file);
    std::unique_ptr<QObject> object(component.createWithInitialProperties(properties));
    if (!qobject_cast<QQuickWindow*>(object.get()))
        throw std::runtime_error("The window could not be made: " + component.errorString().toStdString());
    return std::unique_ptr<QQuickWindow>(static_cast<QQuickWindow*>(object.release()));
}

}  // namespace

WindowFiles::WindowFiles() {
    SetApplicationFont();
    engine->addImportPath(":/qt/qml");
    engine->addImageProvider("shadow", new ShadowProvider);  // belongs to the engine
    // Before the loading thread starts: it adds to the same list in Qt, which has no lock, when it loads Qt's controls.
    SecretFields::HideFromScreenReaders();
    ScreenReaders::Follow();
    ReadAhead(*engine, {"Views/Shell/MainWindow.qml"});
}

UserInterface::UserInterface(const WindowPlacement& placement, WindowFiles files, const QUrl& window)
    : pictures_(Async::Make<PictureStore>(pictureThread_, PictureFiles(Platform::CacheFolder() + "/Pictures"),
                                          FindSyncedFile)),
      toast_(Async::Make<Toast>(Async::Clock::Current())),
      engine_(std::move(files.engine)) {
    WindowFiles::ContinueLoading();
    RegisterPages();

    QVariantMap properties = placement.Properties();
    properties.insert({
        // The title bar is ours, so the desktop draws no frame.
        {"flags", QVariant::fromValue(Qt::WindowFlags(Qt::Window | Qt::FramelessWindowHint))},
        {"popups", QVariant::fromValue(popups_.get())},
        {"dialogs", QVariant::fromValue(dialogs_.get())},
        {"toast", QVariant::fromValue(toast_.get())},
        {"rootFrame", QVariant::fromValue(rootFrame_.get())},
    });
    window_ = MakeWindow(*engine_, window, properties);
    ReserveShaderList(*window_);
    SetApplicationIcon();
    DisableMnemonics();
    ReadAhead(*engine_, {"Views/Account/SplashScreenPage.qml", "Views/Shell/TavuShell.qml", "Views/Home/MainPage.qml",
                         "Popups/PopupLayer.qml", "Popups/DialogLayer.qml", "Popups/ToastLayer.qml"});
    window_->setProperty("feedbackPage", helpPages.feedback.toString());
    WindowState::Follow(*window_);
    keys_.emplace(*window_);
    mediaKeys_.emplace(*keys_, mediaControls_);
    heldKeys_.emplace(*window_);  // installed last, so its event filter runs first
    QObject::connect(window_.get(), &QWindow::activeChanged, toast_.get(),
                     [this] { toast_->SetIsAppInForeground(window_->isActive()); });
    Platform::Listen(TavuNet::TavuServerManager::Current(), &TavuNet::TavuServerManager::activeConnectionStateChanged,
                     window_.get(), [this](const auto& server) {
                         if (server->IsAvailable()) pictures_->TryAgain();
                     });
    Platform::Listen(TavuNet::TavuServerManager::Current(), &TavuNet::TavuServerManager::myTavuAccountChanged,
                     rootFrame_.get(), [this](TavuNet::AccountChange change) {
                         if (IsAnotherUser(change)) TavuNet::LogExceptionIfFaulted(suspension_->ForgetAsync());
                     });
    CrashClient::takeShellSnapshot = [this] { return TakeSnapshot(); };
    Platform::keepDisplayOnByWindow = [this] { return InhibitIdleness(*window_); };
    Platform::DataProtection::offerToUnlock = [token = Token()] { return OfferToUnlockKeyringAsync(token); };
}

UserInterface::~UserInterface() { Close(); }

void UserInterface::Close() {
    CrashClient::takeShellSnapshot = nullptr;
    Platform::keepDisplayOnByWindow = nullptr;
    Platform::DataProtection::offerToUnlock = nullptr;
    rootFrame_->Close();
}

CrashClient::ShellSnapshot UserInterface::TakeSnapshot() const {
    const auto* page = dynamic_cast<PageBase*>(PageNavigation::Current());
    const PageFrame& frame = page && page->Frame() ? *page->Frame() : *rootFrame_;
    CrashClient::ShellSnapshot snapshot{.windowSize = window_->size(),
                                        .isFullScreen = window_->visibility() == QWindow::FullScreen};
    const PageBase* shown = frame.CurrentPage();
    if (!shown) return snapshot;
    snapshot.sourcePage = shown->Type().name;
    for (const auto* before = frame.PageBefore(*shown); before; before = frame.PageBefore(*before))
        snapshot.backStack.prepend({before->Type().name, before->OpenedAddress()});
    return snapshot;
}

/// Null when the user interface was closed before the start was over.
SplashScreenPage* UserInterface::NavigateToSplashPage() {
    const bool isOpened = rootFrame_->Navigate(*NavigationHelper::ToPageType<SplashScreenPage>());
    return isOpened ? static_cast<SplashScreenPage*>(rootFrame_->CurrentPage()) : nullptr;
}

void UserInterface::ShowSplashPage() {
    auto* page = NavigateToSplashPage();
    if (!page) return;
    // The page waits for the account service and may outlive this object, so the connection ends with the window.
    QObject::connect(
        page, &SplashScreenPage::closed, window_.get(), [this] { NavigateToShell(); }, Qt::SingleShotConnection);
    TavuNet::LogExceptionIfFaulted(page->StartAsync());
}

Async::Task<> UserInterface::ShowSharePageAsync(ShareOperation* share, std::stop_token token) {
    auto* page = NavigateToSplashPage();
    if (!page) co_return;
    page->SetShareOperation(*share);
    const auto closed = Async::Emitted(page, &SplashScreenPage::closed, token);
    TavuNet::LogExceptionIfFaulted(page->StartAsync());
    co_await closed;
}

void UserInterface::NavigateToShell() {
    if (!rootFrame_->Navigate(*NavigationHelper::ToPageType<TavuShell>())) return;
    rootFrame_->ClearHistory();
    suspension_->RegisterFrame(rootFrame_, rootFrameKey);
}

Async::Task<bool> UserInterface::RestoreSessionAsync() {
    // A user whose token cannot be read at the moment (the keyring is locked) cannot be asked for a PIN either.
    const auto& account = TavuNet::TavuServerManager::Current()->MyTavuAccount();
    const bool isUserAway = !account.IsSignedIn() && account.id != TavuNet::MyTavuAccount::InvalidUserId;
    if (isUserAway || SplashScreenPage::IsFirstRunDue()) co_return false;
    try {
        co_await suspension_->RestoreStateAsync();
    } catch (const SuspensionManagerException&) {  // already logged
        co_return false;
    }
    suspension_->RegisterFrame(rootFrame_, rootFrameKey);
    if (dynamic_cast<TavuShell*>(rootFrame_->CurrentPage())) {
        TavuNet::LogExceptionIfFaulted(EnsureUserIsAuthenticatedAsync());
        co_return true;
    }
    suspension_->UnregisterFrame(rootFrameKey);
    co_return false;
}

void UserInterface::FollowArguments(const QString& arguments, Launch launch) {
    if (launch == Launch::First) RateReminderHelper::CountLaunch(arguments);
    launches_->Follow(arguments, launch);
}

void UserInterface::BringToFront() { Tavu::BringToFront(*window_); }

void UserInterface::Hide() { window_->hide(); }

Async::Task<> UserInterface::ShowMessageAsync(QString title, QString content) {
    return ShowNoticeAsync(std::move(title), std::move(content));
}

void UserInterface::ShowPreferences(PreferencesPageSection section) {
    if (auto* shell = dynamic_cast<TavuShell*>(rootFrame_->CurrentPage())) shell->ShowPreferences(section);
}

void UserInterface::ShowFolder(const QString& path) { QDesktopServices::openUrl(QUrl::fromLocalFile(path)); }

Async::Task<> UserInterface::EnsureUserIsAuthenticatedAsync() {
    if (auto* page = dynamic_cast<SplashScreenPage*>(rootFrame_->CurrentPage())) co_await page->StartAsync().Ended();
    else if (TavuNet::TavuServerManager::Current()->MyTavuAccount().isLocked)
        co_await homeUsers_->SelectHomeUserAccountAsync(HomeUserSelection::Initiative::Application);
}

bool UserInterface::IsShowingVideo() const {
    const auto* page = PageNavigation::Current();
    return page && page->IsVideoPlayerPage();
}

bool UserInterface::IsShowingSplashPage() const { return !dynamic_cast<TavuShell*>(rootFrame_->CurrentPage()); }

void UserInterface::NotifyOfAppResuming() {
    if (auto* shell = dynamic_cast<TavuShell*>(rootFrame_->CurrentPage())) shell->DataSource().OnAppResumed();
    if (auto* page = dynamic_cast<PageBase*>(PageNavigation::Current()))
        TavuNet::LogExceptionIfThrown([&] { page->OnAppResumed(); });
}

}  // namespace Tavu
