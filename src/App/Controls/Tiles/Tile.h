#pragma once

#include <QBasicTimer>
#include <QQuickItem>

Q_MOC_INCLUDE("TileView.h")

namespace Tavu {

class TileView;

/// Base of all tiles and lines of a `TileView`: their place in it, and how they react to the pointer. By itself it can
/// be clicked, and shows nothing.
///
/// A grid has many tiles, and every binding costs about as much as an item. So a tile has no Qt Control inside, and
/// what only few tiles show is made when it is needed.
class Tile : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    // Set by the view, which also sets the property "item" that each kind of tile declares.
    Q_PROPERTY(Tavu::TileView* view READ View CONSTANT)
    Q_PROPERTY(int index READ Index NOTIFY indexChanged)
    Q_PROPERTY(bool isSelected READ IsSelected NOTIFY selectionChanged)
    Q_PROPERTY(bool isSelecting READ IsSelecting NOTIFY selectionChanged)
    /// False while the view scrolls fast or is out of sight, so that the tile does not load its picture yet.
    Q_PROPERTY(bool isReady READ IsReady NOTIFY isReadyChanged)

    Q_PROPERTY(bool hovered READ IsHovered NOTIFY hoveredChanged)
    Q_PROPERTY(bool pressed READ IsPressed NOTIFY pressedChanged)
    /// The tile was hovered, pressed or focused at some time. Until then it needs no parts that react to that.
    Q_PROPERTY(bool wasVisited READ WasVisited NOTIFY wasVisitedChanged)

public:
    Tile();

    TileView* View() const { return view_; }
    /// Called before the tile's bindings run.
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

    Q_INVOKABLE void Click(Qt::KeyboardModifiers modifiers = {});
    /// The texts that have no room on the tile, in full; for its tool tip.
    Q_INVOKABLE QString CutTexts() const;
    /// Call this when the tile shows another item. A tool tip reads `CutTexts` whenever `hovered` changes.
    void RenewToolTip() {
        if (isHovered_) emit hoveredChanged();
    }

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
    /// Called after each change of a property by `Set`.
    virtual void OnChanged() {}

    void hoverEnterEvent(QHoverEvent* event) override;
    /// The tile may have appeared under the pointer without an enter event.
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
    QBasicTimer hold_;  ///< fires when a press becomes a long press
};

}  // namespace Tavu
