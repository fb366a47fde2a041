#pragma once

#include "SelectedItems.h"
#include "Tile.h"
#include "ViewportTracker.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QPointer>
#include <QQuickItem>

#include <map>

namespace Tavu {

/// Shows the rows of a list as tiles, in a grid, a list or a single row. Makes tiles only for the rows in sight, and
/// reuses a tile that has left it for another row. Qt's own grid cannot do that, and its table has room for nothing but
/// cells. The view is as large as all tiles together and does not scroll itself: it follows the Flickables around it,
/// which may contain several views among other items, as in `TileGrid` and `HubRow`. A view out of sight has a single
/// tile without a picture, which gives the height and can take the focus.
///
/// A tile is a `Tile` with a `required property item`. It stays with its row when that moves, and so does the focus. An
/// arrow key that leads out of the view is left to the items around it.
class TileView : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Tavu::ListModel* model READ Model WRITE SetModel NOTIFY modelChanged)
    /// A new delegate replaces all tiles.
    Q_PROPERTY(QQmlComponent* delegate MEMBER delegate_ WRITE SetDelegate NOTIFY layoutChanged)
    /// 0 for a single row of any length.
    Q_PROPERTY(int columns MEMBER columns_ NOTIFY layoutChanged)
    /// The height is that of the first tile.
    Q_PROPERTY(qreal tileWidth MEMBER tileWidth_ NOTIFY layoutChanged)
    Q_PROPERTY(qreal columnSpacing MEMBER columnSpacing_ NOTIFY layoutChanged)
    Q_PROPERTY(qreal rowSpacing MEMBER rowSpacing_ NOTIFY layoutChanged)
    /// Laid out from right to left.
    Q_PROPERTY(bool isMirrored MEMBER isMirrored_ NOTIFY layoutChanged)
    /// The backgrounds for the lines of a list: odd, which begins with the first one, and even.
    Q_PROPERTY(QColor oddItemBackground MEMBER oddItemBackground_ NOTIFY backgroundChanged)
    Q_PROPERTY(QColor evenItemBackground MEMBER evenItemBackground_ NOTIFY backgroundChanged)
    /// The row that has the focus, or gets it again when the view does; -1 in an empty view.
    Q_PROPERTY(int currentIndex READ CurrentIndex WRITE SetCurrentIndex NOTIFY currentIndexChanged)
    /// Optional. While something is selected, a click selects a tile instead of opening it. With Ctrl it always does;
    /// with Shift, a click selects everything from the tile that was clicked before, if that is selected, and an arrow
    /// key from the tile that had the focus.
    Q_PROPERTY(Tavu::SelectedItems* selectedItems READ Selection WRITE SetSelection NOTIFY selectionChanged)
    Q_PROPERTY(bool isSelecting READ IsSelecting NOTIFY selectionChanged)
    /// The item around another view where the range of `SelectUpTo` has begun. Null again once a tile is chosen without
    /// Shift.
    Q_PROPERTY(QQuickItem* rangeOrigin MEMBER rangeOrigin_)

public:
    TileView();

    ListModel* Model() const { return model_; }
    void SetModel(ListModel* model);
    void SetDelegate(QQmlComponent* delegate);
    /// The visible area at the last frame, in the view's coordinates. It extends beyond the edges of the view, and has
    /// a negative size when nothing around the view is in sight.
    const QRectF& VisibleArea() const { return visibleArea_; }
    int CurrentIndex() const { return current_; }
    void SetCurrentIndex(int index);
    QQuickItem* CurrentTile() const { return TileAt(current_); }
    /// Null for a row out of sight.
    Q_INVOKABLE QQuickItem* TileAt(int index) const;
    /// The current row when it is in sight, else the first row in sight; -1 when there is none.
    Q_INVOKABLE int IndexInSight() const;
    /// The top of the tile in this row, after a layout with the present sizes.
    Q_INVOKABLE qreal TopOf(int index);

    SelectedItems* Selection() const { return selection_; }
    void SetSelection(SelectedItems* selection);
    bool IsSelecting() const { return selection_ && !selection_->IsEmpty(); }

    // Called by a tile for what the user does to it.

    Q_INVOKABLE void Click(QQuickItem* tile, Qt::KeyboardModifiers modifiers = {});
    Q_INVOKABLE void Play(QQuickItem* tile);
    Q_INVOKABLE void OpenMenu(QQuickItem* tile, QPointF place);

    Q_INVOKABLE void SelectAll();
    Q_INVOKABLE void DeselectAll() { Deselect(0, Count() - 1); }
    /// Deselects what `SelectUpTo` has selected. The next range begins anew.
    Q_INVOKABLE void DeselectRange();
    /// Undoes for the next range what keys have done to the focus since the last click.
    Q_INVOKABLE void ReturnToChosen();
    /// Selects everything from the tile that had the focus to this row. Moves the focus, and the end of the range,
    /// there.
    Q_INVOKABLE void SelectUpTo(int row);

    /// Takes the focus, at the tile that is nearest to `x` in the first or the last row.
    Q_INVOKABLE void Enter(qreal x, bool fromBelow);
    /// Takes the focus, at a tile in sight. `forceActiveFocus` would scroll back to the tile that had it last.
    Q_INVOKABLE void EnterInSight();

signals:
    void modelChanged();
    void layoutChanged();
    void backgroundChanged();
    void currentIndexChanged();
    /// The list has moved the tile that has the focus and was in sight further to the front.
    void focusedTileMoved(QQuickItem* tile);
    void selectionChanged();
    /// A click with Shift is about to select everything up to a tile. The range may begin in another view.
    void rangeRequested();

    void itemClicked(Tavu::BindableBase* item);
    /// The user has pressed the button on the tile that plays it at once.
    void playRequested(Tavu::BindableBase* item);
    /// `place` is a point of the tile.
    void menuRequested(Tavu::BindableBase* item, QQuickItem* tile, QPointF place);

protected:
    void componentComplete() override;
    void updatePolish() override;
    void geometryChange(const QRectF& now, const QRectF& before) override;
    void keyPressEvent(QKeyEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    struct Shown {
        Tile* tile = nullptr;
        BindableBase* object = nullptr;  ///< what it shows
        std::shared_ptr<const void> life;
    };
    struct Range {
        int begin = 0;
        int end = 0;

        bool Has(int row) const { return row >= begin && row < end; }
    };
    using Tiles = std::map<int, Shown>;

    int Count() const { return model_ ? model_->Count() : 0; }
    int Columns() const { return columns_ > 0 ? columns_ : std::max(1, Count()); }
    qreal ColumnWidth() const { return tileWidth_ + columnSpacing_; }
    qreal RowHeight() const { return tileHeight_ + rowSpacing_; }

    void Relayout();
    void OnRowsChanged();
    void OnReset();
    void Deselect(int first, int last);
    void MoveCurrent(int index);
    /// Where the Menu key opens the menu of a tile.
    QPointF PlaceForMenu() const;

    bool CanMakeTiles() const { return isComponentComplete() && delegate_ && tileWidth_ > 0; }
    void FollowScrolling();
    /// Whether the list has moved the focused tile to the front since the last layout, when the tile was in sight.
    bool HasFocusedTileMoved() const;
    /// `rowBefore` keeps its tile, even out of sight.
    void Layout(int rowBefore = -1);
    void Measure();
    Range RowsInSight() const;
    std::vector<int> NeededRows(int rowBefore) const;
    void ShowRows(const std::vector<int>& rows);
    void Fill(Shown& shown, int row);
    Tile* Make(int row, const QVariant& item);
    void Place(Tile& tile, int row) const;
    /// All tiles when the delegate has changed, else none.
    std::vector<Tile*> TakeOutdatedTiles();

    /// The row to which a key leads from the current one or, when that is out of sight, from a row in sight. Nothing
    /// when there is no further row.
    std::optional<int> Follow(int key) const;
    void Focus(int index);
    /// Focuses a tile that was clicked.
    void Choose(int index);
    /// The present row of the object that the tile shows; -1 when it was removed.
    int RowOf(const QQuickItem* tile);
    void OnSelectionChanged();
    void ShowSelection(const Shown& shown) const;
    bool IsPictureWanted(int row) const { return inSight_.Has(row) && !fastScroll_.isActive(); }
    void ShowPictures();

    QPointer<ListModel> model_;
    QQmlComponent* delegate_ = nullptr;
    int columns_ = 0;
    qreal tileWidth_ = 0;
    qreal tileHeight_ = 0;
    qreal columnSpacing_ = 0;
    qreal rowSpacing_ = 0;
    bool isMirrored_ = false;
    QColor oddItemBackground_ = Qt::transparent;
    QColor evenItemBackground_ = Qt::transparent;

    Tiles tiles_;               ///< by their rows
    std::vector<Shown> spare_;  ///< hidden tiles, to be reused
    const QQmlComponent* delegateOfTiles_ = nullptr;
    bool isStale_ = true;  ///< rows or places have changed since the last layout
    int current_ = -1;
    bool isScrollingToCurrent_ =
        false;  ///< the current tile is still scrolling into sight; keys go on from it all the same
    QPersistentModelIndex currentRow_;
    QPersistentModelIndex rangeStart_;  ///< the row where Shift begins to select: the last one that was current without
    QPointer<QQuickItem> rangeOrigin_;
    QPersistentModelIndex chosen_;  ///< the row that was clicked last, or where Shift began to select
    QPointer<SelectedItems> selection_;

    ViewportTracker viewport_{*this};
    QRectF visibleArea_;
    QPointF scrollStep_;  ///< the last scroll movement, for its direction
    Range inSight_;       ///< the rows in sight, and the next ones in scroll direction
    QElapsedTimer sinceMove_;
    QBasicTimer fastScroll_;  ///< runs while the view scrolls too fast to load pictures
};

}  // namespace Tavu
