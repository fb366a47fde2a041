#include "SecondPress.h"

#include "ControlKeys.h"
#include "Popups.h"

#include <Async/Clock.h>

#include <QGuiApplication>
#include <QKeyEvent>
#include <QPointerEvent>
#include <QQuickItem>
#include <QQuickWindow>
#include <QStyleHints>

#include <algorithm>
#include <utility>

namespace Tavu {

namespace {

/// False for the item of a panel that leaves the focus to the page, so that the user goes on typing there.
bool IsForItself(const QQuickItem* item) { return !item->parent()->property("keepFocus").toBool(); }

/// Whether the item is visible and, if it belongs to a popup, whether that is not closing.
bool IsThere(const QQuickItem* item) {
    if (!item || !item->isVisible()) return false;
    const QObject* popup = item->parent();
    return !popup || !popup->inherits("QQuickPopup") || popup->property("opened").toBool();
}

QList<QQuickItem*> GetOpenPopups(const QQuickWindow& window) {
    auto items = GetPopupItems(window);
    items.removeIf([](const auto* item) { return !item->isVisible() || item->parent()->inherits("QQuickToolTip"); });
    return items;
}

}  // namespace

bool SecondPress::Takes(const QObject& window, const QPointerEvent& event) {
    const auto* quickWindow = qobject_cast<const QQuickWindow*>(&window);
    if (!quickWindow) return false;  // an item in a window; the event was sent to the window first
    const bool isPress = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::TouchBegin;
    const bool isRelease = event.type() == QEvent::MouseButtonRelease || event.type() == QEvent::TouchEnd;
    if (isRelease && !isTaken_)
        if (auto* item = qobject_cast<QQuickItem*>(event.exclusiveGrabber(event.points().front()))) addressed_ << item;
    if (!isPress) return isTaken_;

    const auto items = GetOpenPopups(*quickWindow);
    const bool isRepeated = IsRepeated(event);
    device_ = event.pointingDevice();
    place_ = event.points().front().globalPosition();
    time_ = qint64(event.timestamp());
    keyTime_ = 0;
    closed_.reset();
    if (!isRepeated) {
        before_ = items;
        addressed_.clear();
        for (QQuickItem* item : items)
            if (IsThere(item) && (IsForItself(item) || item->contains(item->mapFromGlobal(place_)))) addressed_ << item;
        isNextTaken_ = false;
    }
    const auto hasGone = [](const QPointer<QQuickItem>& item) { return !IsThere(item); };
    isTaken_ = isRepeated && (isNextTaken_ || HasNew(items) || std::ranges::any_of(addressed_, hasGone));
    return isTaken_;
}

bool SecondPress::Takes(const QObject& window, const QKeyEvent& event) {
    const auto* quickWindow = qobject_cast<const QQuickWindow*>(&window);
    if (!quickWindow) return false;
    if (event.type() == QEvent::KeyRelease) return isKeyTaken_ && IsPress(event);

    auto items = GetOpenPopups(*quickWindow);
    items.removeIf([](const auto* item) { return item->parent()->inherits("QQuickMenu"); });
    const qint64 former = std::exchange(keyTime_, IsPress(event) ? qint64(event.timestamp()) : 0);
    const qint64 pause = keyTime_ - former;
    const bool isRepeated =
        former > 0 && pause >= 0 && pause < QGuiApplication::styleHints()->mouseDoubleClickInterval();
    if (!isRepeated) {
        before_ = items;
        isNextTaken_ = false;
    }
    const auto closed = std::exchange(closed_, {});
    const bool isLate =
        IsPress(event) && closed && Async::Clock::Current().Uptime() - *closed < std::chrono::seconds(1);
    isKeyTaken_ = isLate || (isRepeated && (isNextTaken_ || HasNew(items)));
    return isKeyTaken_;
}

void SecondPress::TakeLateKey() { closed_ = Async::Clock::Current().Uptime(); }

bool SecondPress::HasNew(const QList<QQuickItem*>& popups) const {
    return std::ranges::any_of(popups, [&](const auto* item) { return IsForItself(item) && !before_.contains(item); });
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
