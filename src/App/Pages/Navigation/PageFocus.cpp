#include "PageFocus.h"

#include <App/Binding/ListModel.h>
#include <App/Controls/Tiles/TileView.h>
#include <App/Model/Items/ITavuItemDataSource.h>
#include <App/Window/InputMode.h>
#include <App/Window/Popups.h>
#include <App/Window/Scrolling.h>
#include <Async/Clock.h>
#include <Foundation/Sync/SyncedItems.h>

#include <QJSValue>
#include <QQmlEngine>
#include <QQuickWindow>

namespace Tavu {

namespace {

constexpr std::chrono::milliseconds timeout{10'000};
constexpr int patience = 1'000;  // in milliseconds

/// A list on a page: a `TileView`, or one of Qt's own views. Null for anything else.
struct PageList {
    explicit PageList(QQuickItem* item) : item(IsList(item) ? item : nullptr) {}

    static bool IsList(const QQuickItem* item) {
        return qobject_cast<const TileView*>(item) || (item && item->inherits("QQuickItemView"));
    }
    explicit operator bool() const { return item; }

    QAbstractItemModel* Model() const {
        return qobject_cast<QAbstractItemModel*>(item->property("model").value<QObject*>());
    }
    int Count() const { return Model() ? Model()->rowCount() : item->property("count").toInt(); }
    int CurrentIndex() const { return item->property("currentIndex").toInt(); }
    void SetCurrentIndex(int row) const {
        item->setProperty("currentIndex", row);
        if (qobject_cast<const TileView*>(item)) return;
        constexpr int contain = 4;  // ListView.Contain
        QMetaObject::invokeMethod(item, "positionViewAtIndex", Q_ARG(int, row), Q_ARG(int, contain));
    }
    /// Null in an empty list.
    QQuickItem* CurrentItem() const {
        const auto* tiles = qobject_cast<const TileView*>(item);
        return tiles ? tiles->CurrentTile() : item->property("currentItem").value<QQuickItem*>();
    }
    /// -1 when no row shows it.
    int RowOf(const BindableBase* object) const {
        const auto* model = qobject_cast<ListModel*>(Model());
        for (int row = 0; model && row < model->Count(); ++row)
            if (model->ExistingObjectAt(row) == object) return row;
        return -1;
    }
    /// The current row when no other one shows it. None while the list loads the part where it would be.
    std::optional<int> RowOf(const ScrollPositionBackState::Seen& seen) const {
        const auto* model = qobject_cast<ListModel*>(Model());
        if (!model) return CurrentIndex();
        const auto itemAt = [&](int row) {
            const auto* shown = dynamic_cast<const ITavuItemDataSource*>(model->ExistingObjectAt(row));
            return shown ? shown->Item() : nullptr;
        };
        for (int row = 0; row < model->Count(); ++row)
            if (const auto item = itemAt(row); item && OriginalKeyOf(*item) == seen.item) return row;
        const int expected = std::max(0, CurrentIndex() + seen.distance);
        const int nearest = std::min(expected, model->Count() - 1);
        const bool isLoaded = nearest == expected ? itemAt(nearest) != nullptr : !model->canFetchMore({});
        if (isLoaded) return CurrentIndex();
        model->data(model->index(nearest), ListModel::Item);  // lists load what is read, and what follows
        return {};
    }

    QQuickItem* item;
};

/// `page` and the items in it, in reading order, but without the tiles of lists: those come and go while the user
/// scrolls.
std::vector<QQuickItem*> GetItems(QQuickItem& page) {
    std::vector<QQuickItem*> items{&page};
    if (PageList::IsList(&page)) return items;
    for (QQuickItem* child : page.childItems()) std::ranges::copy(GetItems(*child), std::back_inserter(items));
    return items;
}

/// Returns the item that shows `object`, or null. In a list, that row becomes the current one.
QQuickItem* FindItem(QQuickItem& page, const BindableBase* object) {
    for (QQuickItem* item : GetItems(page)) {
        const PageList list(item);
        if (!list && item->property("item").value<QObject*>() == object) return item;
        const int row = list ? list.RowOf(object) : -1;
        if (row < 0) continue;
        list.SetCurrentIndex(row);
        return list.CurrentItem();
    }
    return nullptr;
}

bool IsInSight(QQuickItem& item) { return ViewportTracker(item).VisibleArea().intersects(item.boundingRect()); }

/// The command of a button; null for any other item.
Command* CommandOf(const QQuickItem& item) {
    return qobject_cast<Command*>(item.property("modelData").value<QObject*>());
}

enum class Scroll { Smoothly, AtOnce };

/// A KeyboardScroller scrolls by itself only for people with a keyboard.
void Reveal(QQuickItem& item, Scroll scroll = Scroll::Smoothly) {
    for (QQuickItem* ancestor = item.parentItem(); ancestor; ancestor = ancestor->parentItem()) {
        if (ancestor->metaObject()->indexOfMethod("reveal(QQuickItem*)") < 0) continue;
        QMetaObject::invokeMethod(ancestor, "reveal", Q_ARG(QQuickItem*, &item));
        if (scroll == Scroll::AtOnce) QMetaObject::invokeMethod(ancestor, "finishSlide");
    }
    if (scroll == Scroll::AtOnce && item.parentItem()) item.parentItem()->ensurePolished();  // creates the tiles around
}

void Focus(QQuickItem& item, Scroll scroll = Scroll::Smoothly) {
    item.forceActiveFocus(Qt::OtherFocusReason);
    Reveal(item, scroll);
}

/// A tab bar is a list for Qt, too, but the user comes for the content below it.
bool AreTabs(const QQuickItem& list) { return list.parentItem() && list.parentItem()->inherits("QQuickTabBar"); }

/// The scroll position of a `TileGrid`, which does not depend on its width. Empty at its beginning, and for any other
/// item.
QVariant SavePlace(QQuickItem& scroller) {
    QVariant place;
    if (scroller.metaObject()->indexOfMethod("savePlace()") >= 0)
        QMetaObject::invokeMethod(&scroller, "savePlace", Q_RETURN_ARG(QVariant, place));
    return place.userType() == qMetaTypeId<QJSValue>() ? place.value<QJSValue>().toVariant() : place;
}

/// A scroller around lists of tiles. When it has the focus, the tiles may get it.
bool IsAroundTiles(QQuickItem& item) {
    return item.inherits("QQuickFlickable") && !PageList::IsList(&item) &&
           std::ranges::any_of(GetItems(item), [](const auto* each) { return qobject_cast<const TileView*>(each); });
}

/// The outermost list that `item` is in; null when it is in none.
QQuickItem* OutermostList(QQuickItem* item) {
    QQuickItem* list = nullptr;
    for (; item; item = item->parentItem())
        if (PageList::IsList(item)) list = item;
    return list;
}

/// Where the content of a row of tiles begins. That changes with the width of the window, so scroll positions are saved
/// relative to it.
QPointF BeginningOf(const QQuickItem& scroller) { return {scroller.property("begin").toReal(), 0}; }

ScrollPositionBackState::List ToPosition(const PageList& list, const QQuickItem& page) {
    const int row = list.CurrentIndex();
    ScrollPositionBackState::List position{.path = ItemPath(page, *list.item), .index = row};
    if (const auto* model = list.Model()) {
        position.selected = model->index(row, 0);
        position.previous = model->index(row - 1, 0);
        position.next = model->index(row + 1, 0);
    }
    return position;
}

void Select(const PageList& list, const ScrollPositionBackState::List& position) {
    int row = std::min(position.index, list.Count() - 1);
    for (const auto* place : {&position.next, &position.previous, &position.selected})
        if (place->isValid() && place->model() == list.Model()) row = place->row();
    list.SetCurrentIndex(row);
}

}  // namespace

PageFocus::PageFocus(QQuickItem& host, QQuickItem& view, std::any& lastPlace, const PageDataSource* data)
    : host_(host), view_(view), lastPlace_(lastPlace), data_(data) {
    if (const auto* back = std::any_cast<ScrollPositionBackState>(&lastPlace)) toRestore_ = *back;
    lastPlace.reset();
    if (!IsInPopup(host.window()->activeFocusItem())) TakeKeyboard();
    connect(host.window(), &QQuickWindow::activeFocusItemChanged, this, &PageFocus::OnFocusChanged);
    if (data) connect(data, &PageDataSource::isDataLoadedChanged, this, &PageFocus::Wait);
    Wait();
}

PageFocus::~PageFocus() {
    disconnect(frameConnection_);
    lastPlace_ = toRestore_ ? *toRestore_ : GetPosition();
}

void PageFocus::ComeBackTo(std::any& lastPlace, ScrollPositionBackState::Seen seen) {
    if (auto* back = std::any_cast<ScrollPositionBackState>(&lastPlace)) back->seen = std::move(seen);
}

void PageFocus::ComeBackTo(std::any& lastPlace, const ListModel& list, int row) {
    auto* back = std::any_cast<ScrollPositionBackState>(&lastPlace);
    if (!back) return;
    for (auto& saved : back->lists)
        if (saved.selected.model() == &list) saved = {.path = saved.path, .selected = list.index(row)};
}

void PageFocus::OnFocusChanged() {
    const QQuickItem* focused = host_.window()->activeFocusItem();
    if (IsFocusFree()) Wait();
    else if (view_.isAncestorOf(focused)) toRestore_.reset();
    // When the page is destroyed, an item around it has the focus for a moment.
    if (focused && !IsInPopup(focused) && !focused->isAncestorOf(&host_)) command_ = CommandOf(*focused);
}

void PageFocus::SetSelectedItem(BindableBase* item) {
    request_ = {item, false};
    Wait();
}

void PageFocus::FocusItem(BindableBase* item) {
    request_ = {item, true};
    Wait();
}

void PageFocus::FocusSelectedItem() {
    if (request_) request_->withKeyboard = true;  // its tile does not exist yet
    else if (QQuickItem* tile = FindSelectedTile()) Focus(*tile);
    else TakeKeyboard();  // the first tile gets the focus once it exists
}

void PageFocus::TakeKeyboard() {
    host_.forceActiveFocus(Qt::OtherFocusReason);
    initial_ = host_.window()->activeFocusItem();
    Wait();
}

/// Tries again in each frame. New rows cause a frame, too. When it begins, all items have their positions, and the user
/// has not seen them yet.
void PageFocus::Wait() {
    deadline_ = Async::Clock::Current().Uptime() + timeout;
    patience_.start(patience, this);
    if (!frameConnection_)
        frameConnection_ = connect(host_.window(), &QQuickWindow::afterAnimating, this, &PageFocus::Try);
    host_.window()->update();
}

void PageFocus::timerEvent(QTimerEvent*) {
    patience_.stop();
    host_.window()->update();
}

void PageFocus::Try() {
    const bool isLate = Async::Clock::Current().Uptime() > deadline_;
    if (isLate) toRestore_.reset();
    const bool isFocusSet = !IsFocusFree() || (toRestore_ ? Restore() : FocusFirstTile());
    const bool isFulfilled = !request_ || Fulfil();
    if (!isLate && !(isFocusSet && isFulfilled)) return;
    request_.reset();
    if (!isFocusSet && IsAtNoItem()) return;  // its server is slow
    disconnect(frameConnection_);
    frameConnection_ = {};
}

/// Returns false as long as the item that had the focus does not exist.
bool PageFocus::Restore() {
    QQuickItem* focused = toRestore_->focused ? toRestore_->focused->Find(view_) : nullptr;
    const PageList list(focused);
    const bool isThere = list ? list.Count() > 0 : focused && focused->isVisible() && focused->isEnabled();
    if (isThere || !std::exchange(isPlaced_, true)) RestorePosition(*toRestore_);
    if (toRestore_->focused && !isThere) return false;
    const auto row = list && toRestore_->seen ? list.RowOf(*toRestore_->seen) : std::optional(-1);
    if (!row) return false;
    const QPointer<Command> command = toRestore_->command;
    const bool isScrolledAway = toRestore_->isScrolledAway;
    const auto* tiles = qobject_cast<const TileView*>(focused);  // Qt's own lists scroll to their current item
    const bool hasMoved = std::ranges::any_of(toRestore_->lists, [&](const auto& saved) {
        return tiles && saved.path.Find(view_) == tiles && saved.index != tiles->CurrentIndex();
    });
    toRestore_.reset();
    const bool hasGoneOn = *row >= 0 && *row != list.CurrentIndex();
    if (hasGoneOn) list.SetCurrentIndex(*row);
    if (list) focused = list.CurrentItem();
    if (!focused) return FocusFirstTile();
    if (hasGoneOn || (hasMoved && !isScrolledAway && !IsInSight(*focused))) Focus(*focused, Scroll::AtOnce);
    else if (isScrolledAway) FocusItemInSight(*focused);
    else focused->forceActiveFocus(Qt::OtherFocusReason);
    if (!command) return true;
    for (QQuickItem* item : GetItems(*host_.window()->contentItem()))
        if (item->isVisible() && CommandOf(*item) == command) item->forceActiveFocus(Qt::OtherFocusReason);
    return true;
}

void PageFocus::RestorePosition(const ScrollPositionBackState& position) {
    for (const auto& saved : position.lists)
        if (const PageList list(saved.path.Find(view_)); list && list.Count() > 0) Select(list, saved);
    for (const auto& [path, offset, place] : position.scrollers) {
        QQuickItem* scroller = path.Find(view_);
        if (!scroller) continue;
        const QPointF content = BeginningOf(*scroller) + offset;
        scroller->setProperty("contentX", content.x());
        scroller->setProperty("contentY", content.y());
        QMetaObject::invokeMethod(scroller, "returnToBounds");  // the content may have become shorter
        if (!place.toList().isEmpty()) QMetaObject::invokeMethod(scroller, "restorePlace", Q_ARG(QVariant, place));
    }
    for (QQuickItem* item : GetItems(view_))
        if (PageList::IsList(item)) item->ensurePolished();  // creates its tiles for this frame
}

/// Returns false as long as there is none, or another one may still come before it. Once an item has the focus, it
/// keeps it: somebody may be about to press it.
bool PageFocus::FocusFirstTile() {
    QQuickItem* focused = host_.window()->activeFocusItem();
    const bool isForUs = focused == &host_ || focused == &view_ || !focused->isVisible() || IsAroundTiles(*focused);
    const bool isLoading = data_ && !data_->IsDataLoaded();
    if (isForUs && isLoading && patience_.isActive()) return false;
    QQuickItem* first = isForUs ? FindSelectedTile() : focused;  // otherwise the page has chosen the item itself
    const bool isWithoutTiles = !first && !isLoading && !patience_.isActive();
    if (isWithoutTiles) first = view_.nextItemInFocusChain();
    if (!first || !view_.isAncestorOf(first)) return false;
    auto* input = qmlEngine(&view_)->singletonInstance<InputMode*>(qmlTypeId("Tavu.App", 1, 0, "InputMode"));
    input->ShowFocusForRemoteControl();
    if (isWithoutTiles && !input->KeyboardInUse()) return false;  // Space would press a control that is not marked
    first->forceActiveFocus(Qt::OtherFocusReason);
    return true;
}

/// The current tile of the list that has the focus, or had it last, or else of the first list.
QQuickItem* PageFocus::FindSelectedTile() const {
    if (const PageList list(OutermostList(LastFocused())); list) return list.CurrentItem();
    for (QQuickItem* item : GetItems(view_))
        if (const PageList list(item); list && item->isVisible() && list.CurrentItem() && !AreTabs(*item))
            return list.CurrentItem();
    return nullptr;
}

/// Returns false as long as no item shows the requested object, or a popup has the focus.
bool PageFocus::Fulfil() {
    if (!request_->item) return true;  // the object is destroyed
    const QQuickItem* focused = host_.window()->activeFocusItem();
    if (request_->withKeyboard && IsInPopup(focused)) return false;
    QQuickItem* item = FindItem(view_, request_->item);
    // Somebody who types in the search box has gone on, and Return would press the item.
    const bool isTyping = focused && focused->inherits("QQuickTextInput") && !view_.isAncestorOf(focused);
    if (item && request_->withKeyboard) isTyping ? Reveal(*item) : Focus(*item);
    return item != nullptr;
}

/// The user has not moved the focus yet, or the item that had it is hidden now, such as the button that loads a list
/// again.
bool PageFocus::IsFocusFree() const {
    const QQuickItem* focused = host_.window()->activeFocusItem();
    return focused && (focused == &host_ || focused == &view_ || focused == initial_ ||
                       (view_.isAncestorOf(focused) && !focused->isVisible()));
}

/// Only the page itself has the focus, or a scroller that has no tile to give it to yet.
bool PageFocus::IsAtNoItem() const {
    const QQuickItem* focused = host_.window()->activeFocusItem();
    return focused == &host_ || focused->inherits("QQuickFlickable");
}

/// The item on this page that has the focus, or had it last.
QQuickItem* PageFocus::LastFocused() const {
    QQuickItem* last = &host_;
    while (last->isFocusScope() && last->scopedFocusItem()) last = last->scopedFocusItem();
    return last;
}

ScrollPositionBackState PageFocus::GetPosition() const {
    ScrollPositionBackState position;
    position.command = command_;
    for (QQuickItem* item : GetItems(view_)) {
        const PageList list(item);
        if (list && list.CurrentIndex() >= 0) position.lists.push_back(ToPosition(list, view_));
        if (!item->inherits("QQuickFlickable")) continue;
        if (item->metaObject()->indexOfMethod("finishSlide()") >= 0) QMetaObject::invokeMethod(item, "finishSlide");
        const QPointF content(item->property("contentX").toReal(), item->property("contentY").toReal());
        position.scrollers.push_back({ItemPath(view_, *item), content - BeginningOf(*item), SavePlace(*item)});
    }
    QQuickItem* last = LastFocused();
    position.isScrolledAway = !IsInSight(*last);
    if (QQuickItem* list = OutermostList(last)) last = list;
    if (view_.isAncestorOf(last)) position.focused = ItemPath(view_, *last);
    return position;
}

}  // namespace Tavu
