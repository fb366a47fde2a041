#include "TileView.h"

#include <Net/Tracing/Log.h>

#include <QQmlComponent>

#include <cmath>
#include <ranges>
#include <unordered_map>

namespace Tavu {

namespace {

bool IsNavigationKey(int key) { return key >= Qt::Key_Home && key <= Qt::Key_PageDown; }  // with the arrows between

}  // namespace

TileView::TileView() {
    setFlag(ItemIsFocusScope);
    connect(this, &TileView::layoutChanged, this, &TileView::Relayout);
    connect(this, &TileView::visibleChanged, this, &TileView::polish);
    connect(&viewport_, &ViewportTracker::changed, this, &TileView::polish);
}

void TileView::SetModel(ListModel* model) {
    if (model == model_) return;
    if (model_) model_->disconnect(this);
    model_ = model;
    if (model) {
        connect(model, &QAbstractItemModel::rowsAboutToBeRemoved, this,
                [this](const QModelIndex&, int first, int last) { Deselect(first, last); });
        connect(model, &QAbstractItemModel::modelAboutToBeReset, this, [this] { Deselect(0, Count() - 1); });
        connect(model, &QAbstractItemModel::rowsInserted, this, &TileView::OnRowsChanged);
        connect(model, &QAbstractItemModel::rowsRemoved, this, &TileView::OnRowsChanged);
        connect(model, &QAbstractItemModel::rowsMoved, this, &TileView::OnRowsChanged);
        connect(model, &QAbstractItemModel::dataChanged, this, &TileView::OnRowsChanged);
        connect(model, &QAbstractItemModel::modelReset, this, &TileView::OnReset);
    }
    OnReset();
    emit modelChanged();
}

void TileView::SetDelegate(QQmlComponent* delegate) {
    if (delegate == delegate_) return;
    delegate_ = delegate;
    emit layoutChanged();
}

void TileView::SetCurrentIndex(int index) {
    if (index < 0 || index >= Count()) return;
    const int before = current_;
    if (index != current_) MoveCurrent(index);
    rangeStart_ = currentRow_;
    rangeOrigin_ = nullptr;
    isScrollingToCurrent_ = true;
    // Makes the tile of the new row at once. The former current tile stays for now: if it were reused for the new row,
    // it would keep the focus, and nothing would notice that the focus has moved.
    Layout(before);
}

QQuickItem* TileView::TileAt(int index) const {
    const auto found = tiles_.find(index);
    return found == tiles_.end() ? nullptr : found->second.tile;
}

void TileView::SetSelection(SelectedItems* selection) {
    if (selection == selection_) return;
    if (selection_) selection_->disconnect(this);
    selection_ = selection;
    if (selection) {
        selection->Clear();  // the selection of an earlier visit
        connect(selection, &ListModel::countChanged, this, &TileView::OnSelectionChanged);
    }
    OnSelectionChanged();
}

int TileView::IndexInSight() const {
    const auto isInSight = [area = viewport_.VisibleArea()](const auto& entry) {
        const qreal top = entry.second.tile->y();
        return top >= area.top() && top < area.bottom();
    };
    if (const auto current = tiles_.find(current_); current != tiles_.end() && isInSight(*current)) return current_;
    const auto first = std::ranges::find_if(tiles_, isInSight);
    return first == tiles_.end() ? -1 : first->first;
}

qreal TileView::TopOf(int index) {
    Layout();
    return index / Columns() * RowHeight();
}

void TileView::Click(QQuickItem* tile, Qt::KeyboardModifiers modifiers) {
    const int row = RowOf(tile);
    if (row < 0) return;
    if (selection_ && modifiers == Qt::ShiftModifier) {
        ReturnToChosen();
        emit rangeRequested();
        return SelectUpTo(row);
    }
    Choose(row);
    BindableBase* item = model_->ObjectAt(row);
    if (IsSelecting() || (selection_ && modifiers == Qt::ControlModifier)) selection_->Toggle(*item);
    else emit itemClicked(item);
}

void TileView::SelectAll() {
    if (selection_ && Count()) selection_->SelectRows(*model_, 0, Count() - 1);
}

void TileView::Play(QQuickItem* tile) {
    const int row = RowOf(tile);
    if (row < 0) return;
    Focus(row);
    emit playRequested(model_->ObjectAt(row));
}

void TileView::OpenMenu(QQuickItem* tile, QPointF place) {
    const int row = RowOf(tile);
    if (row < 0) return;
    Choose(row);
    emit menuRequested(model_->ObjectAt(row), tile, place);
}

/// The middle of a tile's picture, or the beginning of a line.
QPointF TileView::PlaceForMenu() const {
    const qreal inset = std::min(tileWidth_, tileHeight_) / 2;
    return {isMirrored_ ? tileWidth_ - inset : inset, inset};
}

void TileView::Enter(qreal x, bool fromBelow) {
    if (!Count()) return;
    const int lastRow = (Count() - 1) / Columns();
    const int column = int(std::lround(((isMirrored_ ? width() - x : x) - tileWidth_ / 2) / ColumnWidth()));
    const int row = fromBelow ? lastRow : 0;
    Focus(std::min(row * Columns() + std::clamp(column, 0, Columns() - 1), Count() - 1));
}

void TileView::EnterInSight() {
    if (const int row = IndexInSight(); row >= 0) Focus(row);
    else forceActiveFocus(Qt::OtherFocusReason);
}

void TileView::componentComplete() {
    QQuickItem::componentComplete();
    Relayout();
}

void TileView::updatePolish() {
    // On a new page, the rows around may not be laid out yet, and then all of them seem to be in sight.
    for (QQuickItem* item = isStale_ ? parentItem() : nullptr; item; item = item->parentItem()) item->ensurePolished();
    const bool hasMoved = HasFocusedTileMoved();
    FollowScrolling();
    Layout();
    if (!hasMoved) return;
    isScrollingToCurrent_ = true;
    emit focusedTileMoved(CurrentTile());
}

void TileView::geometryChange(const QRectF& now, const QRectF& before) {
    QQuickItem::geometryChange(now, before);
    if (isMirrored_ && now.width() != before.width()) Relayout();
}

void TileView::keyPressEvent(QKeyEvent* event) {
    event->ignore();
    // Keys are for the framed tile, also when another one has become current without taking the focus.
    const int framed = RowOf(window()->activeFocusItem());
    if (framed >= 0 && framed != current_ && CurrentTile()) SetCurrentIndex(framed);
    const auto modifiers = event->modifiers() & ~Qt::KeypadModifier;
    if (current_ >= 0 && selection_ && modifiers == Qt::ShiftModifier && IsNavigationKey(event->key())) {
        SelectUpTo(Follow(event->key()).value_or(current_));
        return event->accept();  // a selection ends at the edge, and the focus stays with it
    }
    if (current_ < 0 || modifiers) return;
    const bool isNew = !event->isAutoRepeat();  // else the key that moved the focus here is still held down
    switch (event->key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
        case Qt::Key_Space:
            if (isNew) Click(CurrentTile());
            break;
        case Qt::Key_Menu:
            if (isNew) OpenMenu(CurrentTile(), PlaceForMenu());
            break;
        default:
            const auto next = Follow(event->key());
            if (!next) return;
            Focus(*next);
    }
    event->accept();
}

void TileView::timerEvent(QTimerEvent*) {
    fastScroll_.stop();
    polish();
}

void TileView::Relayout() {
    isStale_ = true;
    if (tileHeight_ <= 0) Measure();  // so that all rows of a new page are in place in its first frame
    polish();
}

void TileView::OnRowsChanged() {
    const int nearest = std::min(std::max(current_, 0), Count() - 1);
    // Until a tile is chosen, the focus belongs to whichever comes first. It stays with its tile when the user has
    // scrolled away, since a new focus would scroll back.
    const bool isAtBeginning = current_ == 0 && !rangeStart_.isValid() && (!hasActiveFocus() || inSight_.Has(0));
    MoveCurrent(currentRow_.isValid() && !isAtBeginning ? currentRow_.row() : nearest);
    Relayout();
}

void TileView::OnReset() {
    MoveCurrent(Count() ? 0 : -1);
    Relayout();
}

void TileView::Deselect(int first, int last) {
    if (!IsSelecting()) return;
    std::vector<BindableBase*> objects;
    for (int row = first; row <= last; ++row) objects.push_back(model_->ExistingObjectAt(row));
    selection_->Deselect(objects);
}

void TileView::DeselectRange() {
    const auto [first, last] = std::minmax({rangeStart_.isValid() ? rangeStart_.row() : current_, current_});
    Deselect(first, last);
    rangeStart_ = currentRow_;
    rangeOrigin_ = nullptr;
}

void TileView::SelectUpTo(int row) {
    const QPointer origin = rangeOrigin_;
    const QPersistentModelIndex start = rangeStart_.isValid() ? rangeStart_ : currentRow_;
    const auto [first, last] = std::minmax({start.row(), row});
    const auto [firstBefore, lastBefore] = std::minmax({start.row(), current_});
    // Before the rest is deselected, since an empty selection would end the selecting.
    selection_->SelectRows(*model_, first, last);
    Deselect(firstBefore, first - 1);
    Deselect(last + 1, lastBefore);
    Focus(row);
    rangeStart_ = chosen_ = start;
    rangeOrigin_ = origin;
}

void TileView::MoveCurrent(int index) {
    currentRow_ = index < 0 ? QModelIndex() : model_->index(index);
    if (std::exchange(current_, index) != index) emit currentIndexChanged();
}

void TileView::FollowScrolling() {
    const QRectF before = std::exchange(visibleArea_, viewport_.VisibleArea());
    const QPointF way = visibleArea_.topLeft() - before.topLeft();
    if (!sinceMove_.isValid()) return sinceMove_.start();
    if (way.isNull()) return;
    if (way.x() != 0) scrollStep_.setX(way.x());
    if (way.y() != 0) scrollStep_.setY(way.y());
    // When the view scrolls by more than two of its lengths a second, nobody can make out the pictures, so they are not
    // loaded.
    const bool isRow = columns_ <= 0;
    const qreal distance = std::abs(isRow ? way.x() : way.y());
    const qreal extent = isRow ? visibleArea_.width() : visibleArea_.height();
    if (distance * 500 > extent * qreal(sinceMove_.restart())) fastScroll_.start(100, this);
    else fastScroll_.stop();
}

bool TileView::HasFocusedTileMoved() const {
    if (!hasActiveFocus() || current_ < 0) return false;
    const auto isCurrent = [object = model_->ExistingObjectAt(current_)](const auto& entry) {
        return entry.second.object == object;
    };
    const auto before = std::ranges::find_if(tiles_, isCurrent);
    // A tile that others have come before stays where it is: the user wants to see those.
    if (before == tiles_.end() || before->first <= current_) return false;
    const Tile& tile = *before->second.tile;
    return visibleArea_.intersects({tile.position(), tile.size()});
}

void TileView::Layout(int rowBefore) {
    if (!CanMakeTiles()) return;
    const auto outdated = TakeOutdatedTiles();  // deleted below, after the focus has moved on
    if (isStale_) Measure();
    inSight_ = RowsInSight();
    if (inSight_.Has(current_)) isScrollingToCurrent_ = false;
    if (inSight_.end > inSight_.begin) {
        model_->rowsInView = inSight_.end - inSight_.begin;
        model_->endOfView = inSight_.end;
    }
    if (const auto rows = NeededRows(rowBefore); isStale_ || !std::ranges::equal(rows, tiles_ | std::views::keys)) {
        ShowRows(rows);
        if (QQuickItem* current = TileAt(current_)) current->setFocus(true);
    }
    ShowPictures();
    isStale_ = false;
    for (Tile* tile : outdated) {
        tile->setVisible(false);
        tile->deleteLater();  // it may be the one that was pressed
    }
}

void TileView::Measure() {
    if (!CanMakeTiles()) return;
    const int count = Count();
    if (!count) return setImplicitSize(0, 0);
    if (tiles_.empty()) ShowRows({current_});
    QQuickItem* tile = tiles_.begin()->second.tile;
    tile->setWidth(tileWidth_);
    tileHeight_ = tile->implicitHeight();
    const int rows = (count + Columns() - 1) / Columns();
    setImplicitSize(Columns() * ColumnWidth() - columnSpacing_, rows * RowHeight() - rowSpacing_);
}

TileView::Range TileView::RowsInSight() const {
    QRectF area = visibleArea_;
    if (!fastScroll_.isActive()) {  // the next tiles in scroll direction load before they are seen
        if (scrollStep_.x() < 0) area.setLeft(area.left() - ColumnWidth());
        if (scrollStep_.x() > 0) area.setRight(area.right() + ColumnWidth());
        if (scrollStep_.y() < 0) area.setTop(area.top() - RowHeight());
        if (scrollStep_.y() > 0) area.setBottom(area.bottom() + RowHeight());
    }
    const bool isAnythingInSight = isVisible() && area.width() > 0 && area.height() > 0 && area.left() < width() &&
                                   area.right() > 0 && area.top() < height() && area.bottom() > 0;
    if (!isAnythingInSight) return {};

    const bool isRow = columns_ <= 0;
    const qreal left = isMirrored_ ? width() - area.right() : area.left();
    const qreal begin = isRow ? left : area.top();
    const qreal length = isRow ? area.width() : area.height();
    const qreal step = isRow ? ColumnWidth() : RowHeight();
    if (step <= 0) return {};  // no tile was measured yet
    const int tiles = isRow ? 1 : columns_;
    const int count = Count();
    const int first = std::clamp(int(std::floor(begin / step)) * tiles, 0, count);
    return {first, std::clamp(int(std::ceil((begin + length) / step)) * tiles, first, count)};
}

std::vector<int> TileView::NeededRows(int rowBefore) const {
    std::vector<int> rows;
    for (int row = inSight_.begin; row < inSight_.end; ++row) rows.push_back(row);
    for (const int row : {current_, rowBefore})  // they may have the focus
        if (row >= 0 && !inSight_.Has(row)) rows.push_back(row);
    std::ranges::sort(rows);
    rows.erase(std::ranges::unique(rows).begin(), rows.end());
    return rows;
}

void TileView::ShowRows(const std::vector<int>& rows) {
    // An object that is still visible keeps its tile, even when its row has moved.
    Tiles old = std::exchange(tiles_, {});
    std::unordered_map<const BindableBase*, int> places;
    for (const auto& [row, shown] : old) places[shown.object] = row;
    for (const int row : rows) {
        Shown& shown = tiles_[row];
        const auto place = places.find(model_->ObjectAt(row));
        if (place == places.end()) continue;
        shown = std::move(old.extract(place->second).mapped());
        places.erase(place);
    }

    // The other tiles are reused for new objects; in the same row if possible, since that tile may have the focus.
    for (auto& [row, shown] : tiles_)
        if (const auto same = old.find(row); !shown.tile && same != old.end())
            shown = std::move(old.extract(same).mapped());
    for (auto& [row, shown] : old) {
        shown.object = nullptr;  // a spare tile gets no updates, so it is filled again even for the same object
        spare_.push_back(std::move(shown));
    }
    for (auto& [row, shown] : tiles_) {
        if (!shown.tile && !spare_.empty()) {
            shown = std::move(spare_.back());
            spare_.pop_back();
        }
        Fill(shown, row);
        Place(*shown.tile, row);
    }
    for (const Shown& spare : spare_) spare.tile->setVisible(false);
}

void TileView::Fill(Shown& shown, int row) {
    BindableBase* object = model_->ObjectAt(row);
    if (shown.object == object) return;
    // Read through `data`, as any view does, so that lists that fetch their rows know how far people have scrolled.
    const QVariant item = model_->data(model_->index(row), ListModel::Item);
    if (row == Count() - 1 && model_->canFetchMore({})) model_->fetchMore({});
    if (shown.tile) {
        shown.tile->SetReady(IsPictureWanted(row));
        shown.tile->setProperty("item", item);
        shown.tile->RenewToolTip();
    } else {
        shown.tile = Make(row, item);
    }
    shown.object = object;
    shown.life = object->KeepAlive();
    ShowSelection(shown);
}

Tile* TileView::Make(int row, const QVariant& item) {
    delegateOfTiles_ = delegate_;
    QObject* made = delegate_->isReady() ? delegate_->beginCreate(delegate_->creationContext()) : nullptr;
    auto* tile = qobject_cast<Tile*>(made);
    if (!tile) {
        TavuNet::Log("TileView").Error("This is no tile: {0}", delegate_->errorString());
        tile = new Tile;
    }
    // Bindings that depend on these properties are evaluated only once when they are set before.
    tile->SetView(*this);
    tile->SetReady(IsPictureWanted(row));
    tile->setParent(this);
    tile->setParentItem(this);
    Place(*tile, row);
    if (made) {
        made->setParent(this);
        delegate_->setInitialProperties(made, {{"item", item}});
        delegate_->completeCreate();
    }
    connect(tile, &QQuickItem::implicitHeightChanged, this, &TileView::Relayout);
    return tile;
}

void TileView::Place(Tile& tile, int row) const {
    const qreal x = row % Columns() * ColumnWidth();
    tile.SetIndex(row);
    tile.setWidth(tileWidth_);
    tile.setPosition({isMirrored_ ? width() - x - tileWidth_ : x, row / Columns() * RowHeight()});
    tile.setVisible(true);
}

std::vector<Tile*> TileView::TakeOutdatedTiles() {
    std::vector<Tile*> outdated;
    if (delegateOfTiles_ == delegate_) return outdated;
    for (const auto& [row, shown] : std::exchange(tiles_, {})) outdated.push_back(shown.tile);
    for (const Shown& spare : std::exchange(spare_, {})) outdated.push_back(spare.tile);
    return outdated;
}

std::optional<int> TileView::Follow(int key) const {
    const int columns = Columns();
    const int last = Count() - 1;
    // When the wheel has moved the current tile out of sight, the key starts from a tile in sight.
    const int seen = isScrollingToCurrent_ || inSight_.Has(current_) ? -1 : IndexInSight();
    const int here = seen < 0 ? current_ : std::min(seen / columns * columns + current_ % columns, last);
    const int column = here % columns;
    const int page = std::max(1, int(visibleArea_.height() / RowHeight())) * columns;
    const auto forward = [&] { return column < columns - 1 && here < last ? here + 1 : here; };
    const auto back = [&] { return column > 0 ? here - 1 : here; };
    // A last row that is shorter can be reached from every column above it.
    const auto down = [&](int tiles) { return here / columns < last / columns ? std::min(here + tiles, last) : here; };
    const auto up = [&](int tiles) { return here >= columns ? std::max(here - tiles, column) : here; };
    int next = current_;
    switch (key) {
        case Qt::Key_Right: next = isMirrored_ ? back() : forward(); break;
        case Qt::Key_Left: next = isMirrored_ ? forward() : back(); break;
        case Qt::Key_Down: next = down(columns); break;
        case Qt::Key_Up: next = up(columns); break;
        case Qt::Key_PageDown: next = down(page); break;
        case Qt::Key_PageUp: next = up(page); break;
        case Qt::Key_Home: next = 0; break;
        case Qt::Key_End: next = last; break;
        default: break;
    }
    return next == current_ ? std::nullopt : std::optional(next);
}

void TileView::Focus(int index) {
    SetCurrentIndex(index);
    if (QQuickItem* tile = TileAt(index)) tile->forceActiveFocus(Qt::OtherFocusReason);
}

void TileView::Choose(int index) {
    Focus(index);
    chosen_ = currentRow_;
}

void TileView::ReturnToChosen() {
    if (!chosen_.isValid() || chosen_ == rangeStart_ || !selection_->Contains(*model_->ObjectAt(chosen_.row()))) return;
    MoveCurrent(chosen_.row());
    rangeStart_ = chosen_;
}

int TileView::RowOf(const QQuickItem* tile) {
    const auto shown = std::ranges::find(tiles_, tile, [](const auto& entry) { return entry.second.tile; });
    if (shown == tiles_.end()) return -1;
    const BindableBase* object = shown->second.object;
    Layout();  // rows may have changed since
    const auto now = std::ranges::find(tiles_, object, [](const auto& entry) { return entry.second.object; });
    return now == tiles_.end() ? -1 : now->first;
}

void TileView::OnSelectionChanged() {
    for (const auto& [row, shown] : tiles_) ShowSelection(shown);
    emit selectionChanged();
}

void TileView::ShowSelection(const Shown& shown) const {
    shown.tile->SetSelecting(IsSelecting());
    shown.tile->SetSelected(selection_ && selection_->Contains(*shown.object));
}

void TileView::ShowPictures() {
    for (const auto& [row, shown] : tiles_)
        if (IsPictureWanted(row)) shown.tile->SetReady(true);
}

}  // namespace Tavu
