#include "WindowState.h"

#include "InputMode.h"
#include "Popups.h"

#include <Foundation/Preferences/Preferences.h>
#include <Net/Tracing/Log.h>

#include <QCoreApplication>
#include <QCursor>
#include <QHoverEvent>
#include <QPointer>
#include <QQuickItem>
#include <QQuickWindow>

namespace Tavu {

namespace {

QPointer<QQuickWindow> followed;
/// Whether the window filled the screen before the pages that fill the window; none on other pages.
std::optional<bool> wasFullScreen;

bool Is(Qt::WindowState state) { return followed->windowStates().testFlag(state); }
void Set(Qt::WindowState state, bool is) { followed->setWindowStates(followed->windowStates().setFlag(state, is)); }

/// Popup.CloseOnPressOutside or, as the list of a combo box has it, Popup.CloseOnPressOutsideParent.
bool ClosesOnPressOutside(const QObject& popup) {
    constexpr int anyPressOutside = 1 | 2;
    return popup.property("closePolicy").toInt() & anyPressOutside;
}

QList<QObject*> FindOpenMenus() {
    QList<QObject*> menus;
    if (!followed) return menus;
    for (const QQuickItem* item : GetPopupItems(*followed))
        if (ClosesOnPressOutside(*item->parent())) menus << item->parent();
    return menus;
}

/// When the window moves under a resting pointer, Qt would go on highlighting the item that was there before.
void TellWhereThePointerIs() {
    const QPointF screen = QCursor::pos();
    const QPointF place = followed->mapFromGlobal(screen);
    if (!QRectF({}, followed->size()).contains(place)) return;
    QHoverEvent hover(QEvent::HoverMove, place, screen, place);
    QCoreApplication::sendEvent(followed, &hover);
}

}  // namespace

void WindowState::Follow(QQuickWindow& window) {
    followed = &window;
    QObject::connect(&window, &QWindow::xChanged, &window, TellWhereThePointerIs);
    QObject::connect(&window, &QWindow::yChanged, &window, TellWhereThePointerIs);
    wasFullScreen.reset();
}

bool WindowState::SetFullScreenMode(bool isFullScreen) {
    if (!followed || Is(Qt::WindowFullScreen) == isFullScreen) return false;
    if (!followed->isVisible()) {  // a change of its state would open it again
        TavuNet::Log("WindowState")
            .Warning("Could not {0} full-screen mode: the window is closed", isFullScreen ? "enter" : "leave");
        return false;
    }
    Set(Qt::WindowFullScreen, isFullScreen);
    return true;
}

bool WindowState::ToggleFullScreenMode() { return followed && SetFullScreenMode(!Is(Qt::WindowFullScreen)); }

void WindowState::OnPageChanged(bool fillsWindow) {
    if (!followed || fillsWindow == wasFullScreen.has_value()) return;
    const bool isFullScreen = IsFullScreenBeyondPage();
    wasFullScreen = fillsWindow ? std::optional(isFullScreen) : std::nullopt;
    SetFullScreenMode(isFullScreen);
}

bool WindowState::IsFullScreenBeyondPage() {
    return followed && wasFullScreen.value_or(true) && Is(Qt::WindowFullScreen);
}

void WindowState::ToggleMaximized() { Set(Qt::WindowMaximized, !Is(Qt::WindowMaximized)); }

void WindowState::Minimize() { Set(Qt::WindowMinimized, true); }

bool WindowState::IsMenuOpen() { return !FindOpenMenus().isEmpty(); }

bool WindowState::CloseMenus() {
    const auto menus = FindOpenMenus();
    for (QObject* menu : menus) QMetaObject::invokeMethod(menu, "close");
    return !menus.isEmpty();
}

bool WindowState::TakeStepBack() {
    const bool isKey = InputMode::LastInteraction() == TavuMetricsUserInteractionMode::Key;
    return (isKey && !IsFullScreenBeyondPage() && SetFullScreenMode(false)) || CloseMenus();
}

bool WindowState::LeaveFullScreenWithEscape() {
    const auto* preferences = Preferences::Current();  // null in programs that only show some controls
    return !(preferences && preferences->RemoteControlFriendlyInterface()) && SetFullScreenMode(false);
}

void BringToFront(QQuickWindow& window) {
    window.setWindowStates(window.windowStates() & ~Qt::WindowMinimized);  // `show` would leave full-screen mode
    window.setVisible(true);
    window.raise();
    window.requestActivate();
}

}  // namespace Tavu
