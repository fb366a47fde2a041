#include "SecretFields.h"

#include "ItemInterface.h"

#include <QLoggingCategory>
#include <QMetaMethod>
#include <QQuickItem>

namespace Tavu {

namespace {

/// The accessibility interface of a password or PIN field.
class SecretField : public ItemInterface {
public:
    using ItemInterface::ItemInterface;

    QAccessible::Role role() const override { return QAccessible::EditableText; }
    QAccessible::State state() const override {
        QAccessible::State state = ItemInterface::state();
        state.passwordEdit = true;
        state.editable = !Item().property("readOnly").toBool();
        return state;
    }
    QString text(QAccessible::Text kind) const override {
        if (kind == QAccessible::Value) return QString(Item().property("length").toInt(), QChar(0x2022));
        // Qt empties `Accessible.name` for its own password fields.
        const QString hint = Item().property("placeholderText").toString();
        return kind == QAccessible::Name && !hint.isEmpty() ? hint : ItemInterface::text(kind);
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

void SecretFields::HideFromScreenReaders() {
    QAccessible::installFactory(&MakeSecretField);
    // With each key, Qt would warn that such a field does not tell where the cursor is in its text.
    QLoggingCategory::setFilterRules("qt.accessibility.atspi.warning=false");
}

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
