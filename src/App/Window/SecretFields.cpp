#include "SecretFields.h"

#include <QAccessibleObject>
#include <QMetaMethod>
#include <QQuickItem>
#include <QQuickWindow>

namespace Tavu {

namespace {

/// A field whose text is nobody's business.
class SecretField : public QAccessibleObject, public QAccessibleActionInterface {
public:
    explicit SecretField(QQuickItem& field) : QAccessibleObject(&field) {}

    QAccessible::Role role() const override { return QAccessible::EditableText; }
    QAccessible::State state() const override {
        QAccessible::State state;
        state.passwordEdit = true;
        state.editable = !Field().property("readOnly").toBool();
        state.focusable = true;
        state.focused = Field().hasActiveFocus();
        state.disabled = !Field().isEnabled();
        state.invisible = !Field().isVisible();
        return state;
    }
    QString text(QAccessible::Text kind) const override {
        if (kind == QAccessible::Name) return Name();
        if (kind == QAccessible::Value) return QString(Field().property("length").toInt(), QChar(0x2022));
        return {};
    }
    QRect rect() const override { return {Field().mapToGlobal(QPointF()).toPoint(), Field().size().toSize()}; }
    QWindow* window() const override { return Field().window(); }

    QAccessibleInterface* child(int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }
    /// The way there from the window leads through what is around the field, as far as screen readers know it.
    QAccessibleInterface* parent() const override {
        auto* around = QAccessible::queryAccessibleInterface(Field().window());
        while (auto* next = around ? ChildAroundField(*around) : nullptr) around = next;
        return around;
    }

    void* interface_cast(QAccessible::InterfaceType type) override {
        return type == QAccessible::ActionInterface ? static_cast<QAccessibleActionInterface*>(this) : nullptr;
    }
    QStringList actionNames() const override { return {setFocusAction()}; }
    void doAction(const QString& action) override {
        if (action == setFocusAction()) Field().forceActiveFocus();
    }
    QStringList keyBindingsForAction(const QString&) const override { return {}; }

private:
    /// What QML says by `Accessible.name`, which has no public header. Qt empties that for its own password fields.
    QString Name() const {
        QString name = Field().property("placeholderText").toString();
        for (const QObject* part : Field().children())
            if (name.isEmpty() && part->inherits("QQuickAccessibleAttached")) name = part->property("name").toString();
        return name;
    }
    QQuickItem& Field() const { return static_cast<QQuickItem&>(*object()); }
    QAccessibleInterface* ChildAroundField(const QAccessibleInterface& around) const {
        for (int i = 0; i < around.childCount(); ++i) {
            auto* child = around.child(i);
            const auto* item = child ? qobject_cast<QQuickItem*>(child->object()) : nullptr;
            if (item && item->isAncestorOf(&Field())) return child;
        }
        return nullptr;
    }
};

QAccessibleInterface* MakeSecretField(const QString& className, QObject* object) {
    if (className != "QQuickTextInput") return nullptr;
    static SecretFields fields;
    fields.Follow(*object);
    constexpr int normal = 0;  // TextInput.Normal
    if (object->property("echoMode").toInt() == normal) return nullptr;
    return new SecretField(static_cast<QQuickItem&>(*object));  // belongs to Qt's cache
}

}  // namespace

void SecretFields::HideFromScreenReaders() { QAccessible::installFactory(&MakeSecretField); }

void SecretFields::Follow(QObject& field) {
    const QMetaObject& type = *field.metaObject();
    const QMetaMethod changed = type.property(type.indexOfProperty("echoMode")).notifySignal();
    const QMetaMethod slot = metaObject()->method(metaObject()->indexOfSlot("OnEchoModeChanged()"));
    connect(&field, changed, this, slot, Qt::UniqueConnection);
}

void SecretFields::OnEchoModeChanged() {
    QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(QAccessible::queryAccessibleInterface(sender())));
}

}  // namespace Tavu
