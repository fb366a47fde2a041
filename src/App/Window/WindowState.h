#pragma once

#include <QtQml/qqmlregistration.h>
#include <QObject>

class QWindow;

namespace Tavu {

/// The one window of the application, for pages, which do not know it. Main thread only.
class WindowState : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    /// From now on the others mean this window.
    static void Follow(QWindow& window);

    /// Lets the window fill the screen, without its title bar, or brings it back to what it was before. True when that
    /// changed anything.
    Q_INVOKABLE static bool SetFullScreenMode(bool isFullScreen);
    Q_INVOKABLE static bool ToggleFullScreenMode();
};

}  // namespace Tavu
