#include "ScreenReaderPresses.h"

#include <QAccessible>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QQuickItem>

namespace Tavu {

namespace {

/// Called before a screen reader learns of a control for the first time.
QAccessibleInterface* FollowControl(const QString& className, QObject* control) {
    static ScreenReaderPresses presses;
    if (className != "QQuickAbstractButton" && className != "QQuickComboBox") return nullptr;
    for (QObject* part : control->children()) {
        if (!part->inherits("QQuickAccessibleAttached")) continue;  // QML's `Accessible`, which has no public header
        const auto follow = [&](const char* action) {
            QObject::connect(part, action, &presses, SLOT(OnPress()), Qt::UniqueConnection);
        };
        follow(SIGNAL(pressAction()));
        if (control->property("checkable").toBool()) follow(SIGNAL(toggleAction()));
    }
    return nullptr;  // Qt makes the interface
}

}  // namespace

void ScreenReaderPresses::Follow() { QAccessible::installFactory(&FollowControl); }

void ScreenReaderPresses::OnPress() {
    auto* control = qobject_cast<QQuickItem*>(sender()->parent());
    if (!control || !control->isEnabled()) return;
    const QPointer<QQuickItem> pressed = control;  // it may go with what it does
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent space(type, Qt::Key_Space, Qt::NoModifier, " ");
        if (pressed) QCoreApplication::sendEvent(pressed, &space);
    }
}

}  // namespace Tavu
