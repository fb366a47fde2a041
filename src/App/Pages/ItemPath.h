#pragma once

#include <QPointer>
#include <QQuickItem>

namespace Tavu {

/// The way from the outermost item of a page to one within it. It leads to the counterpart of that item after the
/// page's items were made anew: the same row of a list, though others came before it, and the same button there.
class ItemPath {
public:
    ItemPath(const QQuickItem& page, const QQuickItem& item);

    /// Null when there is no such item (yet).
    QQuickItem* Find(QQuickItem& page) const;

private:
    struct Step {
        QString type;
        int place;                             ///< among its siblings of the same type
        std::optional<QPointer<QObject>> row;  ///< what it shows, when it is the row of a list
    };
    std::vector<Step> steps_;
};

}  // namespace Tavu
