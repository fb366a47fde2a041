#include "WindowState.h"

#include <Net/Tracing/TavuTrace.h>

#include <QPointer>
#include <QWindow>

namespace Tavu {

namespace {

QPointer<QWindow> followed;

bool IsFullScreen() { return followed->windowStates().testFlag(Qt::WindowFullScreen); }

}  // namespace

void WindowState::Follow(QWindow& window) { followed = &window; }

bool WindowState::SetFullScreenMode(bool isFullScreen) {
    if (!followed || IsFullScreen() == isFullScreen) return false;
    if (!followed->isVisible()) {  // it must not open again
        TavuNet::TavuTrace::Warning("[{0}] - Could not {1} full-screen mode: the window is closed", "WindowState",
                                    isFullScreen ? "enter" : "leave");
        return false;
    }
    followed->setWindowStates(followed->windowStates().setFlag(Qt::WindowFullScreen, isFullScreen));
    return true;
}

bool WindowState::ToggleFullScreenMode() { return followed && SetFullScreenMode(!IsFullScreen()); }

}  // namespace Tavu
