#include "Tile.h"

#include "TileView.h"

#include <QGuiApplication>
#include <QStyleHints>

namespace Tavu {

Tile::Tile() {
    setAcceptHoverEvents(true);
    setAcceptedMouseButtons(Qt::LeftButton | Qt::RightButton);
}

void Tile::Click() {
    emit clicked();
    if (view_) view_->Click(this);
}

void Tile::hoverEnterEvent(QHoverEvent* event) {
    event->ignore();  // what is around the tile is under the pointer, too
    if (!isEnabled()) return;
    Visit();
    SetHovered(true);
}

void Tile::hoverLeaveEvent(QHoverEvent* event) {
    event->ignore();
    SetHovered(false);
}

void Tile::mousePressEvent(QMouseEvent* event) {
    if (!view_ && event->button() != Qt::LeftButton) return event->ignore();  // there is no menu
    pressPlace_ = event->position();
    if (view_) hold_.start(QGuiApplication::styleHints()->mousePressAndHoldInterval(), this);
    Visit();
    Set(isPressed_, true, &Tile::pressedChanged);
}

void Tile::mouseMoveEvent(QMouseEvent* event) {
    const bool isInside = contains(event->position());
    if (!isInside) hold_.stop();
    if (event->device()->type() != QInputDevice::DeviceType::TouchScreen) SetHovered(isInside);
}

void Tile::mouseReleaseEvent(QMouseEvent* event) {
    const bool isClick = isPressed_ && contains(event->position()) && !IsSwipe(*event);
    EndPress();
    if (!isClick) return;
    if (event->button() == Qt::LeftButton) Click();
    else if (view_) view_->OpenMenu(this, event->position());
}

/// A finger that moved has scrolled, also where that is seen late: a busy window hears of all of it at once.
bool Tile::IsSwipe(const QMouseEvent& event) const {
    return event.device()->type() == QInputDevice::DeviceType::TouchScreen &&
           (event.position() - pressPlace_).manhattanLength() > QGuiApplication::styleHints()->startDragDistance();
}

/// The press was the beginning of scrolling.
void Tile::mouseUngrabEvent() { EndPress(); }

void Tile::timerEvent(QTimerEvent*) {
    EndPress();
    view_->OpenMenu(this, pressPlace_);
}

void Tile::itemChange(ItemChange change, const ItemChangeData& data) {
    QQuickItem::itemChange(change, data);
    if (change == ItemActiveFocusHasChanged && data.boolValue) Visit();
    if (change == ItemVisibleHasChanged && !data.boolValue) SetHovered(false);
}

void Tile::EndPress() {
    hold_.stop();
    Set(isPressed_, false, &Tile::pressedChanged);
}

}  // namespace Tavu
