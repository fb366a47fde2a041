#include "Tile.h"

#include "TileView.h"

#include <QGuiApplication>
#include <QStyleHints>

namespace Tavu {

namespace {

void AddCutTexts(const QQuickItem& item, QStringList& texts) {
    if (!item.isVisible()) return;
    if (item.property("truncated").toBool()) texts << item.property("text").toString();
    for (const auto* child : item.childItems()) AddCutTexts(*child, texts);
}

}  // namespace

Tile::Tile() {
    setAcceptHoverEvents(true);
    setAcceptedMouseButtons(Qt::LeftButton | Qt::RightButton);
}

void Tile::Click(Qt::KeyboardModifiers modifiers) {
    emit clicked();
    if (view_) view_->Click(this, modifiers);
}

QString Tile::CutTexts() const {
    QStringList texts;
    AddCutTexts(*this, texts);
    return texts.join('\n');
}

void Tile::hoverEnterEvent(QHoverEvent* event) {
    event->ignore();  // the items around the tile are hovered, too
    if (!isEnabled()) return;
    Visit();
    SetHovered(true);
}

void Tile::hoverLeaveEvent(QHoverEvent* event) {
    event->ignore();
    SetHovered(false);
}

void Tile::mousePressEvent(QMouseEvent* event) {
    if (!view_ && event->button() != Qt::LeftButton) return event->ignore();  // without a view there is no menu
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
    if (event->button() == Qt::LeftButton) Click(event->modifiers());
    else if (view_) view_->OpenMenu(this, event->position());
}

/// A finger that has moved was scrolling, not clicking. A busy window gets all events of the swipe at once, before the
/// Flickable has taken over.
bool Tile::IsSwipe(const QMouseEvent& event) const {
    return event.device()->type() == QInputDevice::DeviceType::TouchScreen &&
           (event.position() - pressPlace_).manhattanLength() > QGuiApplication::styleHints()->startDragDistance();
}

/// A Flickable has taken over the press, to scroll.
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
