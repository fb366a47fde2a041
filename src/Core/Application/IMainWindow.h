#pragma once

#include <Async/Task.h>

#include <QString>

namespace Tavu {

/// The sections of the settings panel.
enum class PreferencesPageSection { General, MyTavu, Media, Sync, Interface, CameraUpload, Advanced, Help, None };

/// Whether the program began for it, or runs already.
enum class Launch { First, Again };

/// What the application core asks of the window and its pages. Main thread only.
class IMainWindow {
public:
    virtual ~IMainWindow() = default;

    virtual void ShowSplashPage() = 0;
    /// Whether the pages of the last run stand there again.
    virtual Async::Task<bool> RestoreSessionAsync() = 0;
    /// Keeps them for the next run.
    virtual Async::Task<> SaveSessionAsync() = 0;

    /// Does what the program was started for, once the user can see it: a link (see `LaunchArguments`), an action like
    /// "action=recommendation", or nothing in particular.
    virtual void FollowArguments(const QString& arguments, Launch launch) = 0;

    virtual void BringToFront() = 0;
    virtual void Hide() = 0;

    /// Ends when the user has read it.
    virtual Async::Task<> ShowMessageAsync(QString title, QString content) = 0;
    virtual void ShowPreferences(PreferencesPageSection section) = 0;
    /// In the desktop's file manager.
    virtual void ShowFolder(const QString& path) = 0;

    /// Asks who is there when the account is locked, and covers the page meanwhile.
    virtual Async::Task<> EnsureUserIsAuthenticatedAsync() = 0;
    /// Closes that question: it is asked again after the pause.
    virtual void CloseUserQuestion() = 0;

    virtual bool IsShowingVideo() const = 0;
    virtual bool IsShowingSplashPage() const = 0;
    /// Tells the current page that the application is back.
    virtual void NotifyOfAppResuming() = 0;
};

}  // namespace Tavu
