#include "ScreenReaders.h"

#include "ItemInterface.h"

#include <QAccessible>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QPointer>
#include <QQuickItem>

#include <cmath>

namespace Tavu {

namespace {

/// A slider. Screen readers move it as the user does, so that the page around it learns of the new value.
class ValueSlider : public ItemInterface, public QAccessibleValueInterface {
public:
    using ItemInterface::ItemInterface;

    QAccessible::Role role() const override { return QAccessible::Slider; }
    void* interface_cast(QAccessible::InterfaceType type) override {
        if (type == QAccessible::ValueInterface) return static_cast<QAccessibleValueInterface*>(this);
        return ItemInterface::interface_cast(type);
    }

    QStringList actionNames() const override { return {increaseAction(), decreaseAction(), setFocusAction()}; }
    void doAction(const QString& action) override {
        if (action == increaseAction()) Move([this] { QMetaObject::invokeMethod(&Item(), "increase"); });
        else if (action == decreaseAction()) Move([this] { QMetaObject::invokeMethod(&Item(), "decrease"); });
        else ItemInterface::doAction(action);
    }

    QVariant currentValue() const override { return Item().property("value"); }
    QVariant minimumValue() const override { return Item().property("from"); }
    QVariant maximumValue() const override { return Item().property("to"); }
    QVariant minimumStepSize() const override { return Item().property("keyStep"); }
    void setCurrentValue(const QVariant& value) override {
        Move([&] { Item().setProperty("value", value); });
    }

private:
    void Move(const auto& change) {
        if (!Item().isEnabled()) return;
        change();
        QMetaObject::invokeMethod(&Item(), "moved");
    }
};

/// The slider for the position in a film or song. Screen readers read its value as a number: 1.20 is a minute and
/// twenty seconds. They are told of a new value only when the user has moved the slider, not several times a second.
class TimeLine : public ValueSlider {
public:
    explicit TimeLine(QQuickItem& slider) : ValueSlider(slider) {
        const auto silence = [&slider] {
            if (const QObject* accessible = FindAccessible(slider))
                QObject::disconnect(&slider, SIGNAL(valueChanged()), accessible, nullptr);
        };
        QMetaObject::invokeMethod(&slider, silence, Qt::QueuedConnection);  // Qt connects them after this constructor
    }

    QVariant currentValue() const override { return Spoken("value"); }
    QVariant minimumValue() const override { return 0.0; }
    QVariant maximumValue() const override { return Spoken("to"); }
    QVariant minimumStepSize() const override { return 0.01; }
    void setCurrentValue(const QVariant& value) override {
        const double minutes = std::floor(value.toDouble()), seconds = std::round((value.toDouble() - minutes) * 100);
        ValueSlider::setCurrentValue((minutes * 60 + seconds) * 1000);
    }

private:
    double Spoken(const char* property) const {
        const int seconds = int(Item().property(property).toDouble() / 1000);
        return seconds / 60 + (seconds % 60) / 100.0;
    }
};

/// The list that a combo box opens, which belongs to that combo box. Qt shows it as a dialog of its own: when it
/// closes, screen readers would read everything around the combo box again before the new value.
class ValueList : public ItemInterface {
public:
    /// The combo box whose list `popup` is, or null.
    static QQuickItem* FindComboBox(const QObject& popup) {
        auto* opener = popup.parent() ? popup.parent()->property("parent").value<QQuickItem*>() : nullptr;
        return opener && opener->inherits("QQuickComboBox") ? opener : nullptr;
    }

    using ItemInterface::ItemInterface;

    QAccessible::Role role() const override { return QAccessible::List; }
    QAccessibleInterface* parent() const override {
        return QAccessible::queryAccessibleInterface(FindComboBox(Item()));
    }
    QAccessibleInterface* child(int index) const override {
        return QAccessible::queryAccessibleInterface(FindLines(Item()).value(index));
    }
    int childCount() const override { return int(FindLines(Item()).size()); }
    int indexOfChild(const QAccessibleInterface* line) const override {
        return int(FindLines(Item()).indexOf(static_cast<QQuickItem*>(line->object())));
    }

private:
    static QList<QQuickItem*> FindLines(const QQuickItem& around) {
        QList<QQuickItem*> lines;
        for (QQuickItem* part : around.childItems()) {
            if (part->isVisible()) lines += FindAccessible(*part) ? QList{part} : FindLines(*part);
        }
        return lines;
    }
};

/// Called before a screen reader learns of a control for the first time.
QAccessibleInterface* FollowControl(const QString& className, QObject* control) {
    static ScreenReaders readers;
    if (className == "QQuickSlider" && control->property("isTime").toBool()) {
        QObject::connect(control, SIGNAL(moved()), &readers, SLOT(OnTimeMoved()), Qt::UniqueConnection);
        return new TimeLine(static_cast<QQuickItem&>(*control));
    }
    if (className == "QQuickSlider" && control->property("keyStep").isValid())  // else it is still being made
        return new ValueSlider(static_cast<QQuickItem&>(*control));
    if (className == "QQuickPopupItem" && ValueList::FindComboBox(*control))
        return new ValueList(static_cast<QQuickItem&>(*control));
    if (className != "QQuickAbstractButton" && className != "QQuickComboBox") return nullptr;
    QObject* accessible = FindAccessible(*control);
    if (!accessible) return nullptr;
    const auto follow = [](const QObject* sender, const char* signal, const char* slot) {
        QObject::connect(sender, signal, &readers, slot, Qt::UniqueConnection);
    };
    follow(accessible, SIGNAL(pressAction()), SLOT(OnPress()));
    follow(accessible, SIGNAL(focusedChanged(bool)), SLOT(OnFocus()));
    if (accessible->property("focused").toBool())  // as the first line of a list that has just opened
        QMetaObject::invokeMethod(accessible, "focusedChanged", Qt::QueuedConnection, Q_ARG(bool, true));
    if (control->property("checkable").toBool()) follow(accessible, SIGNAL(toggleAction()), SLOT(OnPress()));
    if (control->property("chosen").isValid()) {
        follow(control, SIGNAL(chosenChanged()), SLOT(OnChoice()));
        // Queued the first time: when the control is complete, Qt still reports it as unchecked.
        QMetaObject::invokeMethod(control, "chosenChanged", Qt::QueuedConnection);
    }
    return nullptr;  // Qt makes the interface
}

}  // namespace

void ScreenReaders::Follow() { QAccessible::installFactory(&FollowControl); }

void ScreenReaders::OnPress() {
    auto* control = qobject_cast<QQuickItem*>(sender()->parent());
    if (!control || !control->isEnabled()) return;
    const QPointer<QQuickItem> pressed = control;  // its action may destroy it
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent space(type, Qt::Key_Space, Qt::NoModifier, " ");
        if (pressed) QCoreApplication::sendEvent(pressed, &space);
    }
}

void ScreenReaders::OnTimeMoved() {
    QAccessibleValueChangeEvent news(sender(), sender()->property("value"));
    QAccessible::updateAccessibility(&news);
}

void ScreenReaders::OnChoice() {
    const bool isChosen = sender()->property("chosen").toBool();
    QObject* accessible = FindAccessible(*sender());
    accessible->setProperty("checked", isChosen);
    // Screen readers say "checked" for a line of a menu, but not for a button, which gets a description instead.
    if (!sender()->inherits("QQuickMenuItem"))
        accessible->setProperty("description", isChosen ? tr("Selected") : QString());
}

void ScreenReaders::OnFocus() {
    if (!sender()->property("focused").toBool()) return;
    QAccessibleEvent news(sender()->parent(), QAccessible::Focus);
    QAccessible::updateAccessibility(&news);
}

}  // namespace Tavu
