#pragma once

#include "Pictures/PictureStore.h"
#include "Popups/Dialogs.h"
#include "Popups/ModalDialog.h"
#include "Popups/Toast.h"
#include "Views/Account/HomeUserSelection.h"
#include "Views/Launch/LaunchHandler.h"
#include "Views/Playlists/PlaylistPopups.h"
#include "Window/AcceleratorDispatcher.h"
#include "Window/HeldKeys.h"
#include "Window/WindowPlacement.h"

#include <App/Pages/Navigation/PageFrame.h>
#include <App/Pages/Playback/MediaKeys.h>
#include <Core/Application/IMainWindow.h>
#include <CrashClient/ShellSnapshot.h>

#include <QQmlEngine>
#include <QQuickWindow>

namespace Tavu {

class ShareOperation;
class SplashScreenPage;

/// Loads the window's QML files on a thread of the QML engine, beginning in the constructor. Loading takes about as
/// long as everything else that the start does in the meantime.
class WindowFiles {
public:
    WindowFiles();

    /// The loading thread sometimes waits for the main thread, so long work on the main thread calls this now and then.
    static void ContinueLoading() { QCoreApplication::sendPostedEvents(nullptr, QEvent::User); }

    std::unique_ptr<QQmlEngine> engine = std::make_unique<QQmlEngine>();
};

/// The visible side of the application: fonts, pictures, the window and the pages in it. The window is on the screen as
/// soon as this object exists; the pages open when `AppCore` asks for them. Main thread only.
class UserInterface : public IMainWindow, public Async::Object {
public:
    explicit UserInterface(const WindowPlacement& placement = {}, WindowFiles files = {},
                           const QUrl& window = QUrl("qrc:/qt/qml/Tavu/App/Views/Shell/MainWindow.qml"));
    ~UserInterface();

    /// Call this before the objects that the user interface works with are destroyed. A coroutine that still runs may
    /// keep it alive for a while, but opens no more pages.
    void Close();

    QQuickWindow& Window() const { return *window_; }
    PageFrame& RootFrame() const { return *rootFrame_; }

    void ShowSplashPage() override;
    /// Opens the page for sharing instead, in a process that was started for a shared link. Ends when the link is dealt
    /// with and the user has read the result.
    Async::Task<> ShowSharePageAsync(ShareOperation* share, std::stop_token token);
    /// Replaces the splash page by the shell, which has all other pages.
    void NavigateToShell();
    Async::Task<bool> RestoreSessionAsync() override;
    Async::Task<> SaveSessionAsync() override { return suspension_->SaveAsync(); }

    void FollowArguments(const QString& arguments, Launch launch) override;

    void BringToFront() override;
    void Hide() override;

    Async::Task<> ShowMessageAsync(QString title, QString content) override;
    void ShowPreferences(PreferencesPageSection section) override;
    void ShowFolder(const QString& path) override;
    Async::Task<> EnsureUserIsAuthenticatedAsync() override;
    void CloseUserQuestion() override { homeUsers_->Close(); }

    bool IsShowingVideo() const override;
    bool IsShowingSplashPage() const override;
    void NotifyOfAppResuming() override;

private:
    SplashScreenPage* NavigateToSplashPage();
    CrashClient::ShellSnapshot TakeSnapshot() const;

    Async::ServiceThread pictureThread_{QStringLiteral("Pictures")};
    const std::shared_ptr<PictureStore> pictures_;
    const std::shared_ptr<PopupHost> popups_ = Async::Make<PopupHost>();
    const std::shared_ptr<Dialogs> dialogs_ = Async::Make<Dialogs>();
    const std::shared_ptr<Toast> toast_;
    const std::shared_ptr<HomeUserSelection> homeUsers_ = Async::Make<HomeUserSelection>();
    PlaylistPopups playlists_;
    const std::shared_ptr<SuspensionManager> suspension_ = Async::Make<SuspensionManager>();
    const std::shared_ptr<PageFrame> rootFrame_ = Async::Make<PageFrame>(PageFrame::Role::Other);
    const std::shared_ptr<LaunchHandler> launches_ = Async::Make<LaunchHandler>(*rootFrame_);
    const std::unique_ptr<QQmlEngine> engine_;
    std::unique_ptr<QQuickWindow> window_;
    std::optional<AcceleratorDispatcher> keys_;
    Platform::MediaControls mediaControls_;
    std::optional<MediaKeys> mediaKeys_;
    std::optional<HeldKeys> heldKeys_;
};

}  // namespace Tavu
