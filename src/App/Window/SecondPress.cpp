#include "SecondPress.h"

#include <QGuiApplication>
#include <QPointerEvent>
#include <QQuickItem>
#include <QQuickWindow>
#include <QStyleHints>

#include <algorithm>

namespace Tavu {

namespace {

/// What lies over the page and takes its place with the user: no tool tip, and no panel beside which he goes on typing.
bool IsForItself(const QObject& popup) {
    return popup.inherits("QQuickPopup") && !popup.inherits("QQuickToolTip") && !popup.property("keepFocus").toBool();
}

QObjectList GetOpenPopups(const QQuickWindow& window) {
    QObjectList open;
    for (const QQuickItem* layer : window.contentItem()->childItems()) {
        if (!layer->inherits("QQuickOverlay")) continue;
        for (const QQuickItem* item : layer->childItems())  // a popup's item belongs to the popup
            if (QObject* popup = item->parent(); popup && item->isVisible() && IsForItself(*popup)) open << popup;
    }
    return open;
}

}  // namespace

bool SecondPress::Takes(const QObject& window, const QPointerEvent& event) {
    const auto* quickWindow = qobject_cast<const QQuickWindow*>(&window);
    if (!quickWindow) return false;  // an item of one, which has had its chance
    const bool isPress = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::TouchBegin;
    if (!isPress) return isTaken_;

    const QObjectList open = GetOpenPopups(*quickWindow);
    const bool isRepeated = IsRepeated(event);
    if (!isRepeated) open_ = open;
    device_ = event.pointingDevice();
    place_ = event.points().front().globalPosition();
    time_ = qint64(event.timestamp());
    isTaken_ = isRepeated && !std::ranges::all_of(open, [&](QObject* popup) { return open_.contains(popup); });
    return isTaken_;
}

bool SecondPress::IsRepeated(const QPointerEvent& event) const {
    const auto* hints = QGuiApplication::styleHints();
    const bool isMouse = event.type() == QEvent::MouseButtonPress;
    const int reach = isMouse ? hints->mouseDoubleClickDistance() : hints->touchDoubleTapDistance();
    const QPointF way = event.points().front().globalPosition() - place_;
    const qint64 pause = qint64(event.timestamp()) - time_;
    return event.pointingDevice() == device_ && std::max(std::abs(way.x()), std::abs(way.y())) <= reach && pause >= 0 &&
           pause < hints->mouseDoubleClickInterval();
}

}  // namespace Tavu
