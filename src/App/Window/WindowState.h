#pragma once

#include <QtQml/qqmlregistration.h>
#include <QObject>

class QQuickWindow;

namespace Tavu {

/// The one window of the application, for pages, which do not know it. Main thread only.
class WindowState : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    /// From now on the others mean this window.
    static void Follow(QQuickWindow& window);

    /// Lets the window fill the screen, without its title bar, or brings it back to what it was before. True when that
    /// changed anything.
    Q_INVOKABLE static bool SetFullScreenMode(bool isFullScreen);
    Q_INVOKABLE static bool ToggleFullScreenMode();
    Q_INVOKABLE static void ToggleMaximized();
    /// It comes back as it was, also from the full screen.
    Q_INVOKABLE static void Minimize();

    /// Closes the menus and lists that a press outside closes. For the frame of the window: it lies above them, so they
    /// do not hear of a press there. True when there was one.
    Q_INVOKABLE static bool CloseMenus();
    /// A step back from a page that can fill the screen. The first one with a key only leads out of the full screen,
    /// and an open menu takes any. True when the user stays on the page.
    static bool TakeStepBack();
};

}  // namespace Tavu
