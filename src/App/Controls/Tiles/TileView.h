#pragma once

#include "SelectedItems.h"
#include "Sight.h"
#include "Tile.h"

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QPointer>
#include <QQuickItem>

#include <map>

namespace Tavu {

/// Lays out a tile for every row of a list, and makes only those in sight: a tile that leaves it soon shows another
/// row. Qt's own grid cannot do that, and its table has room for nothing but cells. The view is as large as all tiles
/// would be and does not scroll. It watches the Flickables around it, which may hold several of them among other
/// things. `TileGrid` and `HubRow` are such. A view out of sight has a single tile, without a picture: that gives the
/// height, and takes the keyboard.
///
/// A tile is a `Tile` with a `required property item`. It stays with its row wherever that moves, and so does the
/// keyboard. An arrow key that leads out of the view is left to what is around it.
class TileView : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Tavu::ListModel* model READ Model WRITE SetModel NOTIFY modelChanged)
    /// Another one makes all tiles anew.
    Q_PROPERTY(QQmlComponent* delegate MEMBER delegate_ WRITE SetDelegate NOTIFY layoutChanged)
    /// 0 for a single row without an end.
    Q_PROPERTY(int columns MEMBER columns_ NOTIFY layoutChanged)
    /// The height is that of the first tile.
    Q_PROPERTY(qreal tileWidth MEMBER tileWidth_ NOTIFY layoutChanged)
    Q_PROPERTY(qreal columnSpacing MEMBER columnSpacing_ NOTIFY layoutChanged)
    Q_PROPERTY(qreal rowSpacing MEMBER rowSpacing_ NOTIFY layoutChanged)
    /// From right to left.
    Q_PROPERTY(bool isMirrored MEMBER isMirrored_ NOTIFY layoutChanged)
    /// For the lines of lists, from the first on: odd, even.
    Q_PROPERTY(QColor oddItemBackground MEMBER oddItemBackground_ NOTIFY backgroundChanged)
    Q_PROPERTY(QColor evenItemBackground MEMBER evenItemBackground_ NOTIFY backgroundChanged)
    /// Where the keyboard is, or was and will be again; -1 in an empty view.
    Q_PROPERTY(int currentIndex READ CurrentIndex WRITE SetCurrentIndex NOTIFY currentIndexChanged)
    /// Optional. As long as there is something in it, a click chooses instead of opening.
    Q_PROPERTY(Tavu::SelectedItems* selectedItems READ Selection WRITE SetSelection NOTIFY selectionChanged)
    Q_PROPERTY(bool isSelecting READ IsSelecting NOTIFY selectionChanged)

public:
    TileView();

    ListModel* Model() const { return model_; }
    void SetModel(ListModel* model);
    void SetDelegate(QQmlComponent* delegate);
    /// What could be seen of the view at the last frame, in its coordinates. It goes on beyond the edges of the view,
    /// and has a negative size when nothing around the view is in sight.
    const QRectF& VisibleArea() const { return visibleArea_; }
    int CurrentIndex() const { return current_; }
    void SetCurrentIndex(int index);
    QQuickItem* CurrentTile() const { return TileAt(current_); }
    /// Null for one out of sight.
    Q_INVOKABLE QQuickItem* TileAt(int index) const;
    /// What people look at in a wall: the current tile, or else the first in sight. -1 when there is none.
    Q_INVOKABLE int IndexInSight() const;
    /// Where that tile stands, as everything is at this moment.
    Q_INVOKABLE qreal TopOf(int index);

    SelectedItems* Selection() const { return selection_; }
    void SetSelection(SelectedItems* selection);
    bool IsSelecting() const { return selection_ && !selection_->IsEmpty(); }

    // What people do to a tile.

    Q_INVOKABLE void Click(QQuickItem* tile);
    Q_INVOKABLE void Play(QQuickItem* tile);
    Q_INVOKABLE void OpenMenu(QQuickItem* tile, QPointF place);

    /// Takes the keyboard, at the tile that is next to `x` in the first or the last row.
    Q_INVOKABLE void Enter(qreal x, bool fromBelow);

signals:
    void modelChanged();
    void layoutChanged();
    void backgroundChanged();
    void currentIndexChanged();
    void selectionChanged();

    void itemClicked(Tavu::BindableBase* item);
    /// By a button on the tile; the click opens what can be read about it.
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

    bool CanMakeTiles() const { return isComponentComplete() && delegate_ && tileWidth_ > 0; }
    void Look();
    /// `rowBefore` has a tile, too.
    void Layout(int rowBefore = -1);
    void Measure();
    Range RowsInSight() const;
    std::vector<int> NeededRows(int rowBefore) const;
    void ShowRows(const std::vector<int>& rows);
    void Fill(Shown& shown, int row);
    Tile* Make(int row, const QVariant& item);
    void Place(Tile& tile, int row) const;
    /// All of them when there is another delegate.
    std::vector<Tile*> TakeOutdatedTiles();

    /// Where a key leads, from where people look; none when there is nothing further.
    std::optional<int> Follow(int key) const;
    void Focus(int index);
    /// Of what the tile shows to people; -1 when that has just gone.
    int RowOf(const QQuickItem* tile);
    void OnSelectionChanged();
    void ShowSelection(const Shown& shown) const;
    bool IsPictureWanted(int row) const { return inSight_.Has(row) && !landing_.isActive(); }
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
    std::vector<Shown> spare_;  ///< out of sight, for the next rows
    const QQmlComponent* delegateOfTiles_ = nullptr;
    bool isStale_ = true;  ///< rows or places have changed since the last layout
    int current_ = -1;
    bool isOnItsWay_ = false;  ///< the current tile, into sight: who presses keys fast is ahead of it
    QPersistentModelIndex currentRow_;
    QPointer<SelectedItems> selection_;

    Sight sight_{*this};
    QRectF visibleArea_;
    QPointF way_;    ///< the direction in which people look on
    Range inSight_;  ///< with what comes next on that way
    QElapsedTimer sinceMove_;
    QBasicTimer landing_;  ///< runs while the view flies by
};

}  // namespace Tavu
