#include "InputMode.h"

#include "ControlKeys.h"
#include "Scrolling.h"
#include "WindowState.h"

#include <Async/Clock.h>
#include <Foundation/Preferences/Preferences.h>

#include <QCoreApplication>
#include <QKeyEvent>
#include <QQuickItem>
#include <QQuickWindow>
#include <QWheelEvent>

#include <cmath>
#include <utility>

namespace Tavu {

namespace {

/// `Unknown` for an event that is not the user's input.
TavuMetricsUserInteractionMode ToMetricsUserInteractionMode(const QEvent& event) {
    using enum TavuMetricsUserInteractionMode;
    switch (event.type()) {
        case QEvent::KeyPress:
        case QEvent::KeyRelease: return Key;
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease: {
            // Qt also makes mouse events out of touch events, which were counted already.
            const auto* mouse = dynamic_cast<const QMouseEvent*>(&event);
            return mouse && mouse->source() == Qt::MouseEventNotSynthesized ? Mouse : Unknown;
        }
        case QEvent::TabletPress:
        case QEvent::TabletRelease: return Pen;
        case QEvent::TouchBegin:
        case QEvent::TouchEnd: return Touch;
        default: return Unknown;
    }
}

/// Shift, Ctrl or Alt alone does nothing with the focused item yet.
bool IsModifier(const QKeyEvent& event) { return event.key() >= Qt::Key_Shift && event.key() <= Qt::Key_Alt; }

}  // namespace

TavuMetricsUserInteractionMode InputMode::LastInteraction() {
    const auto* input = Current();
    const bool isNew =
        input && Async::Clock::Current().Uptime() - input->lastInteractionTime_ < std::chrono::seconds(1);
    return isNew ? input->lastInteraction_ : TavuMetricsUserInteractionMode::Unknown;
}

bool InputMode::IsUserPresent() {
    const auto* input = Current();
    return input && input->lastInput_ &&
           Async::Clock::Current().Uptime() - *input->lastInput_ < std::chrono::seconds(30);
}

InputMode::InputMode() { QCoreApplication::instance()->installEventFilter(this); }

void InputMode::ShowFocusForRemoteControl() {
    const auto* preferences = Preferences::Current();  // null in programs that only show some controls
    if (preferences && preferences->RemoteControlFriendlyInterface()) SetKeyboardInUse(true);
}

void InputMode::ReturnFocus(QQuickItem* before) {
    QQuickItem* item = before;
    while (item && !(item->isVisible() && (item == before || item->isFocusScope()))) item = item->parentItem();
    if (!item) return;
    ShowFocusForRemoteControl();
    item->forceActiveFocus(Qt::PopupFocusReason);
}

void InputMode::PassFocusOn(QQuickItem* from) {
    const auto distance = [&](const QQuickItem& item) {
        const QPointF way = item.mapToItem(from, item.boundingRect().center()) - from->boundingRect().center();
        return std::hypot(way.x(), way.y());
    };
    QQuickItem* next = from->nextItemInFocusChain(true);
    QQuickItem* previous = from->nextItemInFocusChain(false);
    (distance(*previous) < distance(*next) ? previous : next)->forceActiveFocus(Qt::TabFocusReason);
}

/// While the control that had the focus is disabled, a focus scope around it has the focus, and gives it back later. No
/// arrow key leads on from there, so the first one leads to the nearest control.
bool InputMode::LeavesDisabledControl(QObject& receiver, const QKeyEvent& event) {
    auto* scope = qobject_cast<QQuickItem*>(&receiver);
    const bool isArrow = event.key() >= Qt::Key_Left && event.key() <= Qt::Key_Down;
    if (!isArrow || !scope || !scope->window() || scope->window()->activeFocusItem() != scope) return false;
    QQuickItem* control = scope;
    while (control->isFocusScope() && control->scopedFocusItem()) control = control->scopedFocusItem();
    if (control->isEnabled() || !control->isVisible()) return false;
    PassFocusOn(control);
    return scope->window()->activeFocusItem() != scope;
}

/// The Back and Forward buttons of a mouse close an open menu instead of leaving the page below it.
bool InputMode::LeavesMenu(const QObject& receiver, const QSinglePointEvent& event) {
    const bool isWay = event.button() == Qt::BackButton || event.button() == Qt::ForwardButton;
    return isWay && receiver.inherits("QQuickWindow") && WindowState::CloseMenus();
}

/// An open menu would keep the key that leads to the home page, which is meant for the page or popup below it.
void InputMode::CloseMenusOnWayHome(const QObject& receiver, const QKeyEvent& event) {
    const bool leadsHome = event.key() == Qt::Key_F12 || event.key() == Qt::Key_HomePage;
    if (leadsHome && receiver.inherits("QQuickWindow")) WindowState::CloseMenus();
}

bool InputMode::eventFilter(QObject* watched, QEvent* event) {
    if (const auto mode = ToMetricsUserInteractionMode(*event); mode != TavuMetricsUserInteractionMode::Unknown) {
        lastInteraction_ = mode;
        lastInteractionTime_ = Async::Clock::Current().Uptime();
        lastInput_ = lastInteractionTime_;
    }
    if (event->type() == QEvent::Wheel) lastInput_ = Async::Clock::Current().Uptime();
    const bool isPointer = event->type() == QEvent::MouseMove || event->type() == QEvent::MouseButtonPress ||
                           event->type() == QEvent::Wheel;
    if (isPointer) SetPointerResting(false);
    switch (event->type()) {
        case QEvent::KeyPress:
            if (!IsModifier(*static_cast<QKeyEvent*>(event))) {
                // The same press comes to the window first, and then to the focused item.
                if (watched->isWindowType() && !static_cast<QKeyEvent*>(event)->isAutoRepeat())
                    hasJustShownFocus_ = !keyboardInUse_;
                SetKeyboardInUse(true);
                SetPointerResting(true);
            }
            CloseMenusOnWayHome(*watched, *static_cast<QKeyEvent*>(event));
            return secondPress_.Takes(*watched, *static_cast<QKeyEvent*>(event)) ||
                   LeavesDisabledControl(*watched, *static_cast<QKeyEvent*>(event)) ||
                   BringFocusIntoSight(*watched, *static_cast<QKeyEvent*>(event)) ||
                   HandleControlKey(*watched, *static_cast<QKeyEvent*>(event));
        case QEvent::KeyRelease:
            return secondPress_.Takes(*watched, *static_cast<QKeyEvent*>(event)) ||
                   HandleControlKey(*watched, *static_cast<QKeyEvent*>(event));
        case QEvent::Wheel: return HandleWheel(*watched, *static_cast<QWheelEvent*>(event));
        // Qt's buttons take the letter after a "&" for their shortcut, also in a title like "Tom &Jerry" from a server.
        case QEvent::Shortcut: return watched->inherits("QQuickAbstractButton");
        case QEvent::MouseButtonPress:
            SetKeyboardInUse(false);
            return secondPress_.Takes(*watched, *static_cast<QPointerEvent*>(event)) ||
                   LeavesMenu(*watched, *static_cast<QSinglePointEvent*>(event));
        case QEvent::TabletPress: SetKeyboardInUse(false); break;
        case QEvent::TouchBegin: SetKeyboardInUse(false); [[fallthrough]];
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::TouchUpdate:
        case QEvent::TouchEnd: return secondPress_.Takes(*watched, *static_cast<QPointerEvent*>(event));
        default: break;
    }
    return false;
}

void InputMode::SetKeyboardInUse(bool inUse) {
    if (std::exchange(keyboardInUse_, inUse) != inUse) emit keyboardInUseChanged();
}

void InputMode::SetPointerResting(bool isResting) {
    if (std::exchange(isPointerResting_, isResting) != isResting) emit isPointerRestingChanged();
}

}  // namespace Tavu
