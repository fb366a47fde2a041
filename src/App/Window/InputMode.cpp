#include "InputMode.h"

#include "ControlKeys.h"

#include <Foundation/Preferences/Preferences.h>

#include <QCoreApplication>
#include <QKeyEvent>

#include <utility>

namespace Tavu {

InputMode::InputMode() { QCoreApplication::instance()->installEventFilter(this); }

void InputMode::ShowFocusForRemoteControl() {
    if (Preferences::Current()->RemoteControlFriendlyInterface()) SetKeyboardInUse(true);
}

bool InputMode::eventFilter(QObject* watched, QEvent* event) {
    switch (event->type()) {
        case QEvent::KeyPress:
            SetKeyboardInUse(true);
            return HandleControlKey(*watched, *static_cast<QKeyEvent*>(event));
        case QEvent::KeyRelease: return HandleControlKey(*watched, *static_cast<QKeyEvent*>(event));
        case QEvent::MouseButtonPress:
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
