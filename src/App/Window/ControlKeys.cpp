#include "ControlKeys.h"

#include <QCoreApplication>
#include <QKeyEvent>

namespace Tavu {

namespace {

bool IsEnter(const QKeyEvent& event) { return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter; }

bool IsClosedComboBox(const QObject& receiver) {
    if (!receiver.inherits("QQuickComboBox")) return false;
    const auto* popup = receiver.property("popup").value<QObject*>();
    return !popup || !popup->property("visible").toBool();
}

/// Qt's buttons react to Space only. The rows of its file dialogs need no help: there Space selects a row and Return
/// opens it.
bool NeedsSpace(const QObject& receiver) {
    return receiver.inherits("QQuickAbstractButton") && !receiver.inherits("QQuickFileDialogDelegate") &&
           !receiver.inherits("QQuickFolderDialogDelegate");
}

/// Shift+F10 stands for the Menu key, which many keyboards do not have.
bool IsMenuShortcut(const QKeyEvent& event) {
    return event.key() == Qt::Key_F10 && (event.modifiers() & ~Qt::KeypadModifier) == Qt::ShiftModifier;
}

void PressMenu(QObject& window, QKeyEvent& event) {
    QKeyEvent menu(event.type(), Qt::Key_Menu, {}, QString(), event.isAutoRepeat());
    menu.setTimestamp(event.timestamp());
    QCoreApplication::sendEvent(&window, &menu);
    event.setAccepted(menu.isAccepted());
}

/// A key that is held down counts once.
void PressSpace(QObject& control, QKeyEvent& event) {
    if (event.isAutoRepeat()) return event.accept();
    QKeyEvent space(event.type(), Qt::Key_Space, event.modifiers() & ~Qt::KeypadModifier, " ");
    QCoreApplication::sendEvent(&control, &space);
    event.setAccepted(space.isAccepted());
}

}  // namespace

bool IsPress(const QKeyEvent& event) {
    return IsEnter(event) || event.key() == Qt::Key_Space || event.key() == Qt::Key_Menu;
}

bool HandleControlKey(QObject& receiver, QKeyEvent& event) {
    if (receiver.isWindowType() && IsMenuShortcut(event)) {
        PressMenu(receiver, event);
        return true;
    }
    const bool isClosedComboBox = IsClosedComboBox(receiver);
    if (IsEnter(event) && (isClosedComboBox || NeedsSpace(receiver))) {
        PressSpace(receiver, event);
        return true;
    }
    const bool isItsOwn = event.key() == Qt::Key_Space || event.key() == Qt::Key_Tab || event.key() == Qt::Key_Backtab;
    if (isClosedComboBox && !isItsOwn) {
        event.ignore();
        return true;
    }
    return false;
}

}  // namespace Tavu
