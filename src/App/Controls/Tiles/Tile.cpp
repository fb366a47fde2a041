#include "Tile.h"

#include "TileView.h"

#include <QGuiApplication>
#include <QStyleHints>

#include <utility>

namespace Tavu {

Tile::Tile() {
    setAcceptHoverEvents(true);
    setAcceptedMouseButtons(Qt::LeftButton | Qt::RightButton);
}

void Tile::SetIndex(int index) {
    if (std::exchange(index_, index) != index) emit indexChanged();
}

void Tile::Click() {
    emit clicked();
    if (view_) view_->Click(this);
}

void Tile::hoverEnterEvent(QHoverEvent* event) {
    event->ignore();  // what is around the tile is under the pointer, too
    if (!isEnabled()) return;
    Visit();
    Set(isHovered_, true, &Tile::hoveredChanged);
}

void Tile::hoverLeaveEvent(QHoverEvent* event) {
    event->ignore();
    Set(isHovered_, false, &Tile::hoveredChanged);
}

void Tile::mousePressEvent(QMouseEvent* event) {
    if (!view_ && event->button() != Qt::LeftButton) return event->ignore();  // there is no menu
    pressPlace_ = event->position();
    if (view_) hold_.start(QGuiApplication::styleHints()->mousePressAndHoldInterval(), this);
    Visit();
    Set(isPressed_, true, &Tile::pressedChanged);
}

void Tile::mouseMoveEvent(QMouseEvent* event) {
    if (!contains(event->position())) EndPress();
}

void Tile::mouseReleaseEvent(QMouseEvent* event) {
    const bool isClick = isPressed_ && contains(event->position());
    EndPress();
    if (!isClick) return;
    if (event->button() == Qt::LeftButton) Click();
    else if (view_) view_->OpenMenu(this, event->position());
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
    if (change == ItemVisibleHasChanged && !data.boolValue) Set(isHovered_, false, &Tile::hoveredChanged);
}

void Tile::Set(bool& stored, bool value, void (Tile::*changed)()) {
    if (std::exchange(stored, value) == value) return;
    emit(this->*changed)();
    OnStateChanged();
}

void Tile::EndPress() {
    hold_.stop();
    Set(isPressed_, false, &Tile::pressedChanged);
}

}  // namespace Tavu
