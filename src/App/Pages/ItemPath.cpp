#include "ItemPath.h"

#include <App/Binding/BindableBase.h>

namespace Tavu {

namespace {

/// The name of the QML type, such as "HubRow", without the number that the engine adds each time it loads the type.
QString TypeOf(const QQuickItem& item) { return QString(item.metaObject()->className()).section("_QML", 0, 0); }

/// The object that a row of a list shows, by its `required property item`; null for every other item.
QObject* RowOf(const QQuickItem& item) { return qobject_cast<BindableBase*>(item.property("item").value<QObject*>()); }

QList<QQuickItem*> Siblings(const QQuickItem& parent, const QString& type) {
    QList<QQuickItem*> siblings = parent.childItems();
    siblings.removeIf([&](const QQuickItem* item) { return TypeOf(*item) != type; });
    return siblings;
}

}  // namespace

ItemPath::ItemPath(const QQuickItem& page, const QQuickItem& item) {
    for (const QQuickItem* next = &item; next != &page; next = next->parentItem()) {
        const QString type = TypeOf(*next);
        Step step{type, int(Siblings(*next->parentItem(), type).indexOf(next)), {}};
        if (QObject* row = RowOf(*next)) step.row = row;
        steps_.insert(steps_.begin(), std::move(step));
    }
}

QQuickItem* ItemPath::Find(QQuickItem& page) const {
    QQuickItem* found = &page;
    for (const Step& step : steps_) {
        if (step.row && !*step.row) return nullptr;
        const auto siblings = Siblings(*found, step.type);
        const auto isRow = [&](const QQuickItem* item) { return RowOf(*item) == step.row->data(); };
        const auto next = step.row ? std::ranges::find_if(siblings, isRow)
                                   : siblings.begin() + std::min(qsizetype(step.place), siblings.size());
        if (next == siblings.end()) return nullptr;
        found = *next;
    }
    return found;
}

}  // namespace Tavu
