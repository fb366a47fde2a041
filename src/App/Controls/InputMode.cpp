#include "InputMode.h"

#include <QCoreApplication>
#include <QEvent>

#include <utility>

namespace Tavu {

InputMode::InputMode() { QCoreApplication::instance()->installEventFilter(this); }

bool InputMode::eventFilter(QObject*, QEvent* event) {
    switch (event->type()) {
        case QEvent::KeyPress: SetKeyboardInUse(true); break;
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
