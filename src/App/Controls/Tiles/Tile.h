#pragma once

#include <QBasicTimer>
#include <QQuickItem>

Q_MOC_INCLUDE("TileView.h")

namespace Tavu {

class TileView;

/// What all tiles and lines of a `TileView` have in common: their place in it, and what the pointer does to them. By
/// itself it is a plain thing to click, and shows nothing.
///
/// A wall has many, and every binding costs about as much as an item. So a tile has no Qt Control inside, and what only
/// few tiles show is made when it is needed.
class Tile : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    // The view says these, and gives each kind of tile its "item".
    Q_PROPERTY(Tavu::TileView* view READ View CONSTANT)
    Q_PROPERTY(int index READ Index NOTIFY indexChanged)
    Q_PROPERTY(bool isSelected READ IsSelected NOTIFY selectionChanged)
    Q_PROPERTY(bool isSelecting READ IsSelecting NOTIFY selectionChanged)
    /// Not yet while the view flies by or is out of sight: pictures can wait.
    Q_PROPERTY(bool isReady READ IsReady NOTIFY isReadyChanged)

    Q_PROPERTY(bool hovered READ IsHovered NOTIFY hoveredChanged)
    Q_PROPERTY(bool pressed READ IsPressed NOTIFY pressedChanged)
    /// The pointer or the keyboard has been here. Until then it needs nothing that answers to them.
    Q_PROPERTY(bool wasVisited READ WasVisited NOTIFY wasVisitedChanged)

public:
    Tile();

    TileView* View() const { return view_; }
    /// Before its bindings run.
    void SetView(TileView& view) { view_ = &view; }
    int Index() const { return index_; }
    void SetIndex(int index) { Set(index_, index, &Tile::indexChanged); }
    bool IsSelected() const { return isSelected_; }
    bool IsSelecting() const { return isSelecting_; }
    void SetSelected(bool isSelected) { Set(isSelected_, isSelected, &Tile::selectionChanged); }
    void SetSelecting(bool isSelecting) { Set(isSelecting_, isSelecting, &Tile::selectionChanged); }
    bool IsReady() const { return isReady_; }
    void SetReady(bool isReady) { Set(isReady_, isReady, &Tile::isReadyChanged); }

    bool IsHovered() const { return isHovered_; }
    bool IsPressed() const { return isPressed_; }
    bool WasVisited() const { return wasVisited_; }

    Q_INVOKABLE void Click();

signals:
    void indexChanged();
    void selectionChanged();
    void isReadyChanged();
    void hoveredChanged();
    void pressedChanged();
    void wasVisitedChanged();
    void clicked();

protected:
    template <class Value, class Owner>
    void Set(Value& stored, const Value& value, void (Owner::*changed)()) {
        if (stored == value) return;
        stored = value;
        emit(static_cast<Owner*>(this)->*changed)();
        OnChanged();
    }
    /// After each property that `Set` has changed.
    virtual void OnChanged() {}

    void hoverEnterEvent(QHoverEvent* event) override;
    /// The tile may have come up under the pointer.
    void hoverMoveEvent(QHoverEvent* event) override { hoverEnterEvent(event); }
    void hoverLeaveEvent(QHoverEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseUngrabEvent() override;
    void timerEvent(QTimerEvent* event) override;
    void itemChange(ItemChange change, const ItemChangeData& data) override;

private:
    void Visit() { Set(wasVisited_, true, &Tile::wasVisitedChanged); }
    void SetHovered(bool isHovered) { Set(isHovered_, isHovered, &Tile::hoveredChanged); }
    bool IsSwipe(const QMouseEvent& event) const;
    void EndPress();

    TileView* view_ = nullptr;  ///< owns its tiles
    int index_ = -1;
    bool isSelected_ = false;
    bool isSelecting_ = false;
    bool isReady_ = true;

    bool isHovered_ = false;
    bool isPressed_ = false;
    bool wasVisited_ = false;
    QPointF pressPlace_;
    QBasicTimer hold_;  ///< runs from a press until it is a long one
};

}  // namespace Tavu
