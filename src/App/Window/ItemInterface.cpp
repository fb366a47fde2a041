#include "ItemInterface.h"

#include <QQuickItem>
#include <QQuickWindow>

#include <algorithm>
#include <ranges>

namespace Tavu {

QObject* FindAccessible(const QObject& control) {
    // While a screen reader runs, a control that is checkable from the start has two: the first one, which its
    // constructor has made, is never used.
    const auto parts = control.children() | std::views::reverse;
    const auto found =
        std::ranges::find_if(parts, [](const QObject* part) { return part->inherits("QQuickAccessibleAttached"); });
    return found == parts.end() ? nullptr : *found;
}

ItemInterface::ItemInterface(QQuickItem& item) : QAccessibleObject(&item) {}

QQuickItem& ItemInterface::Item() const { return static_cast<QQuickItem&>(*object()); }

QAccessible::State ItemInterface::state() const {
    QAccessible::State state;
    state.focusable = true;
    state.focused = Item().hasActiveFocus();
    state.disabled = !Item().isEnabled();
    state.invisible = !Item().isVisible();
    return state;
}

QRect ItemInterface::rect() const { return {Item().mapToGlobal(QPointF()).toPoint(), Item().size().toSize()}; }

QWindow* ItemInterface::window() const { return Item().window(); }

QAccessibleInterface* ItemInterface::parent() const {
    auto* around = QAccessible::queryAccessibleInterface(Item().window());
    while (auto* next = around ? ChildAroundItem(*around) : nullptr) around = next;
    return around;
}

QAccessibleInterface* ItemInterface::ChildAroundItem(const QAccessibleInterface& around) const {
    for (int i = 0; i < around.childCount(); ++i) {
        auto* child = around.child(i);
        const auto* item = child ? qobject_cast<QQuickItem*>(child->object()) : nullptr;
        if (item && item->isAncestorOf(&Item())) return child;
    }
    return nullptr;
}

void* ItemInterface::interface_cast(QAccessible::InterfaceType type) {
    return type == QAccessible::ActionInterface ? static_cast<QAccessibleActionInterface*>(this) : nullptr;
}

void ItemInterface::doAction(const QString& action) {
    if (action == setFocusAction()) Item().forceActiveFocus();
}

QString ItemInterface::Name() const {
    const QObject* accessible = FindAccessible(Item());
    return accessible ? accessible->property("name").toString() : QString();
}

}  // namespace Tavu
