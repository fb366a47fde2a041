#include "ScreenReaders.h"

#include <QAccessible>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QQuickItem>

#include <algorithm>

namespace Tavu {

namespace {

/// QML's `Accessible` of a control, which has no public header; null without one.
QObject* FindAccessible(const QObject& control) {
    const auto& parts = control.children();
    const auto found =
        std::ranges::find_if(parts, [](const QObject* part) { return part->inherits("QQuickAccessibleAttached"); });
    return found == parts.end() ? nullptr : *found;
}

/// Called before a screen reader learns of a control for the first time.
QAccessibleInterface* FollowControl(const QString& className, QObject* control) {
    static ScreenReaders readers;
    if (className != "QQuickAbstractButton" && className != "QQuickComboBox") return nullptr;
    const QObject* accessible = FindAccessible(*control);
    if (!accessible) return nullptr;
    const auto follow = [](const QObject* sender, const char* signal, const char* slot) {
        QObject::connect(sender, signal, &readers, slot, Qt::UniqueConnection);
    };
    follow(accessible, SIGNAL(pressAction()), SLOT(OnPress()));
    if (control->property("checkable").toBool()) follow(accessible, SIGNAL(toggleAction()), SLOT(OnPress()));
    if (control->property("chosen").isValid()) {
        follow(control, SIGNAL(chosenChanged()), SLOT(OnChoice()));
        // The first time later: when the control is complete, Qt says that it is not checked.
        QMetaObject::invokeMethod(control, "chosenChanged", Qt::QueuedConnection);
    }
    return nullptr;  // Qt makes the interface
}

}  // namespace

void ScreenReaders::Follow() { QAccessible::installFactory(&FollowControl); }

void ScreenReaders::OnPress() {
    auto* control = qobject_cast<QQuickItem*>(sender()->parent());
    if (!control || !control->isEnabled()) return;
    const QPointer<QQuickItem> pressed = control;  // it may go with what it does
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent space(type, Qt::Key_Space, Qt::NoModifier, " ");
        if (pressed) QCoreApplication::sendEvent(pressed, &space);
    }
}

void ScreenReaders::OnChoice() {
    const bool isChosen = sender()->property("chosen").toBool();
    QObject* accessible = FindAccessible(*sender());
    accessible->setProperty("checked", isChosen);
    // Screen readers say that of the lines of a menu, but not of a button.
    if (!sender()->inherits("QQuickMenuItem"))
        accessible->setProperty("description", isChosen ? tr("Selected") : QString());
}

}  // namespace Tavu
