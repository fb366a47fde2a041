#include "Scrolling.h"

#include "ControlKeys.h"

#include <QGuiApplication>
#include <QQuickItem>
#include <QQuickWindow>
#include <QStyleHints>
#include <QWheelEvent>

namespace Tavu {

namespace {

constexpr int notch = 120;  // in Qt's eighths of a degree

/// The properties of a Flickable for one scroll direction, by name, since its class has no public header.
struct Axis {
    int flickableDirection;
    const char* position;
    const char* origin;
    const char* length;
    const char* view;
    const char* marginBefore;
    const char* marginAfter;
};
constexpr Axis horizontal{1, "contentX", "originX", "contentWidth", "width", "leftMargin", "rightMargin"};
constexpr Axis vertical{2, "contentY", "originY", "contentHeight", "height", "topMargin", "bottomMargin"};

bool IsKeyboardScroller(const QQuickItem& view) {
    return view.metaObject()->indexOfMethod("scrollBy(double,bool)") >= 0;
}

/// Whether `view` is a horizontal row that is not part of a vertically scrolling page.
bool IsRowAlone(const QQuickItem& view) {
    const auto isRow = [](const QQuickItem& item) {
        return item.property("flickableDirection").toInt() == horizontal.flickableDirection;
    };
    if (!IsKeyboardScroller(view) || !isRow(view)) return false;
    for (const QQuickItem* around = view.parentItem(); around; around = around->parentItem())
        if (around->inherits("QQuickFlickable") && !isRow(*around)) return false;
    return true;
}

/// False when `view` is at its end or does not scroll in this direction.
bool Scroll(QQuickItem& view, const Axis& axis, qreal distance, bool isSmooth) {
    const auto get = [&](const char* name) { return view.property(name).toReal(); };
    const int direction = view.property("flickableDirection").toInt();
    const bool isOtherWay =
        direction == (horizontal.flickableDirection + vertical.flickableDirection - axis.flickableDirection);
    if (distance == 0 || isOtherWay || !view.property("interactive").toBool()) return false;

    if (IsKeyboardScroller(view)) {
        bool hasMoved = false;
        QMetaObject::invokeMethod(&view, "scrollBy", Q_RETURN_ARG(bool, hasMoved), Q_ARG(double, distance),
                                  Q_ARG(bool, isSmooth));
        return hasMoved;
    }
    const qreal first = get(axis.origin) - get(axis.marginBefore);
    const qreal last = std::max(first, get(axis.origin) + get(axis.length) + get(axis.marginAfter) - get(axis.view));
    const qreal before = get(axis.position);
    const qreal next = std::clamp(before + distance, first, last);
    if (next == before) return false;
    view.setProperty(axis.position, next);
    return true;
}

/// The nearest view below `place`, a point of the scene, that scrolls up and down; null when there is none.
QQuickItem* FindScrollerBelow(const QQuickItem& part, QPointF place) {
    const auto topOf = [](const QQuickItem& view) { return view.mapToScene({}).y(); };
    QQuickItem* nearest = nullptr;
    for (QQuickItem* child : part.childItems()) {
        if (!child->isVisible() || !child->isEnabled()) continue;
        const bool isScroller = child->inherits("QQuickFlickable") &&
                                child->property("flickableDirection").toInt() == vertical.flickableDirection;
        QQuickItem* found = isScroller ? child : FindScrollerBelow(*child, place);
        if (!found || topOf(*found) < place.y()) continue;
        const qreal x = found->mapFromScene(place).x();
        if (x < 0 || x >= found->width()) continue;
        if (!nearest || topOf(*found) < topOf(*nearest)) nearest = found;
    }
    return nearest;
}

/// Whether this key moves the focus. In a text field, Left, Right, Home and End move the cursor instead.
bool IsStep(const QKeyEvent& event, bool isText) {
    const int key = event.key();
    const bool isInLine = key == Qt::Key_Left || key == Qt::Key_Right || key == Qt::Key_Home || key == Qt::Key_End;
    const bool isUpOrDown =
        key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_PageUp || key == Qt::Key_PageDown;
    return (isUpOrDown || (isInLine && !isText)) && !(event.modifiers() & ~Qt::KeypadModifier);
}

/// Calls this QML function on every ancestor of `item` that has it: a KeyboardScroller or a RowsView. True when one of
/// them returned true.
bool CallAncestors(const char* function, QQuickItem& item) {
    bool hasHelped = false;
    for (QQuickItem* around = item.parentItem(); around; around = around->parentItem()) {
        if (around->metaObject()->indexOfMethod(QByteArray(function) + "(QQuickItem*)") < 0) continue;
        bool helps = false;
        QMetaObject::invokeMethod(around, function, Q_RETURN_ARG(bool, helps), Q_ARG(QQuickItem*, &item));
        hasHelped |= helps;
    }
    return hasHelped;
}

}  // namespace

bool HandleWheel(QObject& receiver, QWheelEvent& event) {
    if (!receiver.inherits("QQuickFlickable")) return false;
    auto& view = static_cast<QQuickItem&>(receiver);
    const QPoint angle = event.angleDelta();
    const bool isTouchpad = !event.pixelDelta().isNull();
    const qreal line = 40;
    const qreal perAngle = line * QGuiApplication::styleHints()->wheelScrollLines() / notch;
    const QPointF way = isTouchpad ? QPointF(event.pixelDelta()) : QPointF(angle) * perAngle;
    const bool isSmooth = !isTouchpad && std::max(std::abs(angle.x()), std::abs(angle.y())) >= notch;
    // A finger never moves quite straight, so the larger distance decides.
    const bool isSideways = std::abs(way.x()) > std::abs(way.y());
    if (!isSideways && !isTouchpad && IsRowAlone(view)) {  // most wheels scroll only up and down
        const qreal onward = QGuiApplication::isRightToLeft() ? way.y() : -way.y();
        event.setAccepted(Scroll(view, horizontal, onward, isSmooth));
        return true;
    }
    event.setAccepted(isSideways ? Scroll(view, horizontal, -way.x(), isSmooth)
                                 : Scroll(view, vertical, -way.y(), isSmooth));
    return true;
}

void ScrollBelow(QQuickItem& page, QWheelEvent& event) {
    event.ignore();
    if (QQuickItem* view = FindScrollerBelow(page, event.scenePosition())) HandleWheel(*view, event);
}

bool BringFocusIntoSight(QObject& receiver, const QKeyEvent& event) {
    auto* focused = qobject_cast<QQuickItem*>(&receiver);
    if (!focused || !focused->window() || focused->window()->activeFocusItem() != focused) return false;
    const bool isText = focused->flags().testFlag(QQuickItem::ItemAcceptsInputMethod);
    if (IsStep(event, isText)) {
        const bool isHome = event.key() == Qt::Key_Home, isEnd = event.key() == Qt::Key_End;
        return CallAncestors(isHome ? "focusBegin" : isEnd ? "focusEnd" : "focusInSight", *focused);
    }
    return (isText || IsPress(event)) && CallAncestors("scrollBackTo", *focused) && !isText;
}

void FocusItemInSight(QQuickItem& part) {
    QQuickItem* last = &part;
    while (last->isFocusScope() && last->scopedFocusItem()) last = last->scopedFocusItem();
    if (CallAncestors("restoreFocus", *last)) return;
    const QPointer<QQuickItem> before = part.window()->activeFocusItem();
    part.forceActiveFocus(Qt::OtherFocusReason);
    // A focus scope shows no focus ring: go on to its first control, or back to the item before when it has none.
    QQuickItem* top = part.window()->activeFocusItem();
    if (!top || !top->isFocusScope() || top->activeFocusOnTab()) return;
    QQuickItem* first = top->nextItemInFocusChain();
    QQuickItem* next = part.isAncestorOf(first) ? first : before.data();
    if (next) next->forceActiveFocus(Qt::OtherFocusReason);
}

}  // namespace Tavu
