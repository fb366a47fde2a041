#include "InputMode.h"

#include "ControlKeys.h"
#include "Scrolling.h"
#include "WindowState.h"

#include <Foundation/Preferences/Preferences.h>

#include <QCoreApplication>
#include <QKeyEvent>
#include <QQuickItem>
#include <QWheelEvent>

#include <utility>

namespace Tavu {

InputMode::InputMode() { QCoreApplication::instance()->installEventFilter(this); }

void InputMode::ShowFocusForRemoteControl() {
    if (Preferences::Current()->RemoteControlFriendlyInterface()) SetKeyboardInUse(true);
}

void InputMode::ReturnFocus(QQuickItem* before) {
    QQuickItem* item = before;
    while (item && !(item->isVisible() && (item == before || item->isFocusScope()))) item = item->parentItem();
    if (item) item->forceActiveFocus(Qt::PopupFocusReason);
}

/// The extra buttons of a mouse leave a menu, not the page below it.
bool InputMode::LeavesMenu(const QObject& receiver, const QMouseEvent& event) {
    const bool isWay = event.button() == Qt::BackButton || event.button() == Qt::ForwardButton;
    return isWay && receiver.inherits("QQuickWindow") && WindowState::CloseMenus();
}

bool InputMode::eventFilter(QObject* watched, QEvent* event) {
    switch (event->type()) {
        case QEvent::KeyPress:
            SetKeyboardInUse(true);
            return BringFocusIntoSight(*watched, *static_cast<QKeyEvent*>(event)) ||
                   HandleControlKey(*watched, *static_cast<QKeyEvent*>(event));
        case QEvent::KeyRelease: return HandleControlKey(*watched, *static_cast<QKeyEvent*>(event));
        case QEvent::Wheel: return HandleWheel(*watched, *static_cast<QWheelEvent*>(event));
        // Qt's buttons take what follows a "&" for their key, also in "Tom &Jerry" from a server.
        case QEvent::Shortcut: return watched->inherits("QQuickAbstractButton");
        case QEvent::MouseButtonPress:
            SetKeyboardInUse(false);
            return LeavesMenu(*watched, *static_cast<QMouseEvent*>(event));
        case QEvent::TouchBegin:
        case QEvent::TabletPress: SetKeyboardInUse(false); break;
        default: break;
    }
    return false;
}

void InputMode::SetKeyboardInUse(bool inUse) {
    if (std::exchange(keyboardInUse_, inUse) != inUse) emit keyboardInUseChanged();
}

}  // namespace Tavu
