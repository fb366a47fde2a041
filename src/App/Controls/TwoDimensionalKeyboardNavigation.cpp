#include "TwoDimensionalKeyboardNavigation.h"

#include "TileView.h"

#include <App/Window/Desktop.h>

#include <QQuickWindow>

#include <cmath>
#include <tuple>

namespace Tavu {

namespace {

/// An item that can take the focus, with its view when it is a tile.
struct Target {
    QQuickItem* item;
    TileView* view = nullptr;
};

void Collect(const QQuickItem& area, std::vector<Target>& targets) {
    for (QQuickItem* item : area.childItems()) {
        if (!item->isVisible() || !item->isEnabled()) continue;
        if (auto* view = qobject_cast<TileView*>(item)) {
            for (QQuickItem* tile : view->childItems())
                if (tile->isVisible()) targets.push_back({tile, view});
        } else {
            if (item->activeFocusOnTab()) targets.push_back({item});
            Collect(*item, targets);
        }
    }
}

/// The item's rectangle in the window, mirrored for languages that are written from right to left.
QRectF Place(const QQuickItem& item) {
    QRectF place(item.mapToScene({0, 0}), item.size());
    if (Desktop::IsRightToLeft()) place.moveRight(-place.left());
    return place;
}

/// The item's rectangle once all scrolling has ended: fast key presses are ahead of the animation that scrolls an item
/// into sight.
QRectF PlaceInSight(const QQuickItem& item) {
    QRectF place = Place(item);
    for (const QQuickItem* around = item.parentItem(); around; around = around->parentItem()) {
        if (!around->inherits("QQuickFlickable")) continue;
        const QRectF view = Place(*around);
        const QPointF last = view.bottomRight() - place.bottomRight() + place.topLeft();
        place.moveTo(std::max(view.left(), std::min(place.left(), last.x())),
                     std::max(view.top(), std::min(place.top(), last.y())));
    }
    return place;
}

/// The item's rectangle, without the upper part that is scrolled out of its list: as people see it from an item that is
/// not in this list. An item that is mostly hidden keeps its place.
QRectF PlaceFrom(const QQuickItem& other, const QQuickItem& item) {
    QRectF place = Place(item);
    for (const QQuickItem* around = item.parentItem(); around; around = around->parentItem()) {
        if (!around->inherits("QQuickFlickable") || around->isAncestorOf(&other)) continue;
        const double edge = Place(*around).top();
        if (place.center().y() > edge) place.setTop(std::max(place.top(), edge));
    }
    return place;
}

/// How far `way` leads in the direction of an arrow key; 0 for other keys.
double Ahead(int key, QPointF way) {
    switch (key) {
        case Qt::Key_Left: return -Ahead(Qt::Key_Right, way);
        case Qt::Key_Right: return Desktop::IsRightToLeft() ? -way.x() : way.x();
        case Qt::Key_Up: return -way.y();
        case Qt::Key_Down: return way.y();
        default: return 0;
    }
}

/// Rounds a distance, so that items that differ by less than about fifty pixels count as one line.
double Rank(double distance) { return std::nearbyint(std::trunc(distance) / 100); }

}  // namespace

bool TwoDimensionalKeyboardNavigation::Move(QQuickItem* area, int key) {
    const bool isSideways = key == Qt::Key_Left || key == Qt::Key_Right;
    const QQuickItem* focused = area->window() ? area->window()->activeFocusItem() : nullptr;
    if (!focused) return false;
    const bool isInside = area->isAncestorOf(focused);
    const QRectF outside = isInside ? QRectF() : PlaceInSight(*focused);
    const QRectF inSight = Place(*area);

    std::vector<Target> targets;
    Collect(*area, targets);
    const Target* nearest = nullptr;
    std::tuple<bool, bool, double, double, double, double> best;
    for (const Target& target : targets) {
        const QRectF here = isInside ? PlaceFrom(*target.item, *focused) : outside;
        const QRectF there = PlaceFrom(*focused, *target.item);
        const QPointF way = there.topLeft() - here.topLeft();
        const double ahead = Ahead(key, way);
        // A wide item, such as a time line, is in line with everything above and below it.
        const bool isAround = !isSideways && there.left() <= here.left() && there.right() >= here.right();
        const double aside = isAround ? 0 : std::abs(isSideways ? way.y() : way.x());
        const double beyond = isSideways ? aside : std::max({way.x(), here.left() - there.right(), 0.0});
        if (ahead <= 0 || target.item == focused) continue;
        // Within a page, Left and Right stay in the row, and Up and Down leave it.
        if (isInside && isSideways && (there.bottom() <= here.top() || there.top() >= here.bottom())) continue;
        const double aslant = std::abs(there.center().y() - here.center().y());
        if (isInside && !isSideways && aslant < std::min(there.height(), here.height()) / 2) continue;
        if (!isInside && !there.intersects(inSight)) continue;
        const bool isStranger = target.item->parentItem() != focused->parentItem();
        const bool isFar = ahead >= 800 || aside >= 800;
        const std::tuple distance(isStranger, isFar, Rank(beyond), Rank(ahead), Rank(aside), ahead);
        if (nearest && distance >= best) continue;
        nearest = &target;
        best = distance;
    }
    if (!nearest) return false;
    if (nearest->view) nearest->view->SetCurrentIndex(nearest->item->property("index").toInt());
    nearest->item->forceActiveFocus(Qt::OtherFocusReason);
    return true;
}

}  // namespace Tavu
