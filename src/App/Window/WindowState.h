#pragma once

#include <QtQml/qqmlregistration.h>
#include <QObject>

class QQuickWindow;

namespace Tavu {

/// Shows the window above all others, also when it was hidden or minimized.
void BringToFront(QQuickWindow& window);

/// Lets pages control the application's one window, to which they have no reference. Main thread only.
class WindowState : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    /// Sets the window that the other functions act on.
    static void Follow(QQuickWindow& window);

    /// Lets the window fill the screen, without its title bar, or brings it back to what it was before. True when that
    /// changed anything.
    static bool SetFullScreenMode(bool isFullScreen);
    Q_INVOKABLE static bool ToggleFullScreenMode();
    /// Call this for every page that is shown. When the user lets a page that fills the window, such as a film, also
    /// fill the screen, that ends with the page.
    static void OnPageChanged(bool fillsWindow);
    /// Whether the window fills the screen after the present page.
    static bool IsFullScreenBeyondPage();
    Q_INVOKABLE static void ToggleMaximized();
    /// Minimizes the window. Restoring it brings back its former state, full screen included.
    Q_INVOKABLE static void Minimize();

    /// Whether a menu or list is open that a press outside closes.
    static bool IsMenuOpen();
    /// Closes these menus and lists. For a press on the window's frame, which lies above them, so that they do not
    /// notice it themselves. True when one was open.
    Q_INVOKABLE static bool CloseMenus();
    /// Call this when the user wants to go back from a page that can fill the screen. If only this page fills it, the
    /// first press of a Back key only leaves full screen, and any way back closes an open menu first. True when it did
    /// one of these, so that the user stays on the page.
    static bool TakeStepBack();
    /// Call this when the user presses Escape and there is nothing to go back to. Leaves full screen, where the window
    /// has no visible button to leave it or to close; on a television, with a remote control, the window stays as it
    /// is. True when that changed anything.
    Q_INVOKABLE static bool LeaveFullScreenWithEscape();
};

}  // namespace Tavu
