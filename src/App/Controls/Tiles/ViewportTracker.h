#pragma once

#include <QQuickItem>
#include <QQuickWindow>

#include <memory>

namespace Tavu {

/// Computes which part of an item is visible inside all Flickables around it, and follows their scrolling.
class ViewportTracker : public QObject {
    Q_OBJECT

public:
    explicit ViewportTracker(QQuickItem& item);

    /// The visible area in the item's coordinates. It goes on beyond the item's edges, so its distance says how far
    /// away the item is; where one Flickable has scrolled another out of sight, it has a negative size.
    QRectF VisibleArea() const;

signals:
    /// Something around the item has scrolled, moved, or changed its size.
    void changed();

private:
    void Follow();

    const QQuickItem& item_;
    std::unique_ptr<QObject> connections_;  ///< context of the connections to the present ancestors
};

}  // namespace Tavu
