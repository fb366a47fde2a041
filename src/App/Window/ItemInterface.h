#pragma once

#include <QAccessibleObject>

class QQuickItem;

namespace Tavu {

/// What screen readers learn of an item about which Qt's own interface tells too much. It can have the keyboard, and
/// nothing stands in it. Belongs to Qt's cache.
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
    /// The way there from the window leads through what is around the item, as far as screen readers know it.
    QAccessibleInterface* parent() const override;

    void* interface_cast(QAccessible::InterfaceType type) override;
    QStringList actionNames() const override { return {setFocusAction()}; }
    void doAction(const QString& action) override;
    QStringList keyBindingsForAction(const QString&) const override { return {}; }

protected:
    QQuickItem& Item() const;
    /// What QML says by `Accessible.name`, which has no public header.
    QString Name() const;

private:
    QAccessibleInterface* ChildAroundItem(const QAccessibleInterface& around) const;
};

}  // namespace Tavu
