#pragma once

#include <QPointer>
#include <QQuickItem>

namespace Tavu {

/// The path from the root item of a page to one of its descendants. It also finds the counterpart of that descendant
/// after the page's items were created anew: the same row of a list, even when others were inserted before it, and the
/// same button in that row.
class ItemPath {
public:
    ItemPath(const QQuickItem& page, const QQuickItem& item);

    /// Null when there is no such item (yet).
    QQuickItem* Find(QQuickItem& page) const;

private:
    struct Step {
        QString type;
        int place;                             ///< among its siblings of the same type
        std::optional<QPointer<QObject>> row;  ///< the object that the item shows, when it is a row of a list
    };
    std::vector<Step> steps_;
};

}  // namespace Tavu
