#pragma once

#include <QAccessibleObject>

class QQuickItem;

namespace Tavu {

/// QML's `Accessible` of a control, which has no public header; null without one.
QObject* FindAccessible(const QObject& control);

/// The accessibility interface of an item about which Qt's own one tells screen readers too much. Such an item can have
/// the focus and has no accessible children, unless a subclass names them. Qt's cache owns this object.
class ItemInterface : public QAccessibleObject, public QAccessibleActionInterface {
public:
    explicit ItemInterface(QQuickItem& item);

    QAccessible::State state() const override;
    QString text(QAccessible::Text kind) const override { return kind == QAccessible::Name ? Name() : QString(); }
    QRect rect() const override;
    QWindow* window() const override;

    QAccessibleInterface* child(int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }
    /// The nearest ancestor that has an accessibility interface, found by going down from the window.
    QAccessibleInterface* parent() const override;

    void* interface_cast(QAccessible::InterfaceType type) override;
    QStringList actionNames() const override { return {setFocusAction()}; }
    void doAction(const QString& action) override;
    QStringList keyBindingsForAction(const QString&) const override { return {}; }

protected:
    QQuickItem& Item() const;
    /// The item's `Accessible.name` in QML.
    QString Name() const;

private:
    QAccessibleInterface* ChildAroundItem(const QAccessibleInterface& around) const;
};

}  // namespace Tavu
