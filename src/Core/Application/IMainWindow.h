#pragma once

#include <Async/Task.h>

#include <QString>

namespace Tavu {

/// The sections of the settings panel.
enum class PreferencesPageSection { General, MyTavu, Media, Sync, Interface, CameraUpload, Advanced, Help, None };

/// Whether the program was started with these arguments, or was running already.
enum class Launch { First, Again };

/// What the application core asks of the window and its pages. Main thread only.
class IMainWindow {
public:
    virtual ~IMainWindow() = default;

    virtual void ShowSplashPage() = 0;
    /// Restores the pages of the last run. False when there were none.
    virtual Async::Task<bool> RestoreSessionAsync() = 0;
    /// Saves the open pages for the next run.
    virtual Async::Task<> SaveSessionAsync() = 0;

    /// Does what the program was started for, once the user can see it: a link (see `LaunchArguments`), an action like
    /// "action=recommendation", or nothing in particular.
    virtual void FollowArguments(const QString& arguments, Launch launch) = 0;

    virtual void BringToFront() = 0;
    virtual void Hide() = 0;

    /// Ends when the user has closed the message.
    virtual Async::Task<> ShowMessageAsync(QString title, QString content) = 0;
    virtual void ShowPreferences(PreferencesPageSection section) = 0;
    /// Opens the folder in the desktop's file manager.
    virtual void ShowFolder(const QString& path) = 0;

    /// Asks for the PIN when the account is locked, and covers the page meanwhile.
    virtual Async::Task<> EnsureUserIsAuthenticatedAsync() = 0;
    /// Closes the question for the PIN, which is asked again after the pause.
    virtual void CloseUserQuestion() = 0;

    virtual bool IsShowingVideo() const = 0;
    virtual bool IsShowingSplashPage() const = 0;
    /// Tells the current page that the application was resumed.
    virtual void NotifyOfAppResuming() = 0;
};

}  // namespace Tavu
