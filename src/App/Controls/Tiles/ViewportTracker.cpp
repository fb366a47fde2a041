#include "ViewportTracker.h"

#include <algorithm>
#include <limits>

namespace Tavu {

namespace {

// Values of `Flickable.flickableDirection`, which has no public header.
constexpr int horizontalFlick = 1;
constexpr int verticalFlick = 2;

}  // namespace

ViewportTracker::ViewportTracker(QQuickItem& item) : item_(item) {
    connect(&item, &QQuickItem::windowChanged, this, &ViewportTracker::Follow);
}

QRectF ViewportTracker::VisibleArea() const {
    constexpr qreal farAway = std::numeric_limits<int>::max() / 4;
    QPointF begin(-farAway, -farAway);
    QPointF end(farAway, farAway);
    QPointF place = item_.position();
    for (const QQuickItem* around = item_.parentItem(); around; around = around->parentItem()) {
        const bool isFlickable = around->inherits("QQuickFlickable");
        if (isFlickable || !around->parentItem()) {
            // A Flickable limits only the direction in which it scrolls: the row in it may be taller.
            const int direction = isFlickable ? around->property("flickableDirection").toInt() : 0;
            if (direction != verticalFlick) {
                begin.setX(std::max(begin.x(), -place.x()));
                end.setX(std::min(end.x(), around->width() - place.x()));
            }
            if (direction != horizontalFlick) {
                begin.setY(std::max(begin.y(), -place.y()));
                end.setY(std::min(end.y(), around->height() - place.y()));
            }
        }
        place += around->position();
    }
    return {begin, end};
}

void ViewportTracker::Follow() {
    connections_ = std::make_unique<QObject>();
    for (const QQuickItem* item = item_.window() ? &item_ : nullptr; item; item = item->parentItem()) {
        connect(item, &QQuickItem::parentChanged, connections_.get(), [this] { Follow(); });
        for (const auto change :
             {&QQuickItem::xChanged, &QQuickItem::yChanged, &QQuickItem::widthChanged, &QQuickItem::heightChanged})
            connect(item, change, connections_.get(), [this] { emit changed(); });
    }
    emit changed();
}

}  // namespace Tavu
