#include "PageFocus.h"

#include <App/Binding/ListModel.h>
#include <App/Controls/Tiles/TileView.h>
#include <App/Window/InputMode.h>
#include <App/Window/Scrolling.h>
#include <App/Window/Shortcuts.h>
#include <Async/Clock.h>

#include <QJSValue>
#include <QQmlEngine>
#include <QQuickWindow>

namespace Tavu {

namespace {

constexpr std::chrono::milliseconds patience{10'000};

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
    /// Null in an empty one.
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

    QQuickItem* item;
};

/// `page` and what is in it, as people read it, without the tiles of lists, which come and go.
std::vector<QQuickItem*> GetItems(QQuickItem& page) {
    std::vector<QQuickItem*> items{&page};
    if (PageList::IsList(&page)) return items;
    for (QQuickItem* child : page.childItems()) std::ranges::copy(GetItems(*child), std::back_inserter(items));
    return items;
}

/// What shows `object`, made the current row where it is one of a list. Null when nothing does.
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

/// Null for what is no button of a command.
Command* CommandOf(const QQuickItem& item) {
    return qobject_cast<Command*>(item.property("modelData").value<QObject*>());
}

void Focus(QQuickItem& item) {
    item.forceActiveFocus(Qt::OtherFocusReason);
    // A KeyboardScroller does this by itself for people with a keyboard.
    for (QQuickItem* around = item.parentItem(); around; around = around->parentItem())
        if (around->metaObject()->indexOfMethod("reveal(QQuickItem*)") >= 0)
            QMetaObject::invokeMethod(around, "reveal", Q_ARG(QQuickItem*, &item));
}

/// Tabs stand above what people come for. For Qt they are a list, too.
bool AreTabs(const QQuickItem& list) { return list.parentItem() && list.parentItem()->inherits("QQuickTabBar"); }

/// What a `TileGrid` shows, whatever its width. Empty for anything else, and at its beginning.
QVariant SavePlace(QQuickItem& scroller) {
    QVariant place;
    if (scroller.metaObject()->indexOfMethod("savePlace()") >= 0)
        QMetaObject::invokeMethod(&scroller, "savePlace", Q_RETURN_ARG(QVariant, place));
    return place.userType() == qMetaTypeId<QJSValue>() ? place.value<QJSValue>().toVariant() : place;
}

/// Has the keyboard for the tiles in it.
bool IsAroundTiles(QQuickItem& item) {
    return item.inherits("QQuickFlickable") && !PageList::IsList(&item) &&
           std::ranges::any_of(GetItems(item), [](const auto* each) { return qobject_cast<const TileView*>(each); });
}

/// The outermost list that `item` is in; null when it is in none.
QQuickItem* ListAround(QQuickItem* item) {
    QQuickItem* list = nullptr;
    for (; item; item = item->parentItem())
        if (PageList::IsList(item)) list = item;
    return list;
}

/// A row of tiles says where it begins: that changes with the width of the window, in which the user may come back.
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
    : host_(host), view_(view), lastPlace_(lastPlace) {
    if (const auto* back = std::any_cast<ScrollPositionBackState>(&lastPlace)) back_ = *back;
    lastPlace.reset();
    if (!IsInPopup(host.window()->activeFocusItem())) TakeKeyboard();
    connect(host.window(), &QQuickWindow::activeFocusItemChanged, this, &PageFocus::OnFocusChanged);
    if (data) connect(data, &PageDataSource::isDataLoadedChanged, this, &PageFocus::Wait);
    Wait();
}

PageFocus::~PageFocus() {
    disconnect(frames_);
    lastPlace_ = back_ ? *back_ : GetPosition();
}

void PageFocus::OnFocusChanged() {
    const QQuickItem* focused = host_.window()->activeFocusItem();
    if (IsLeftToUs()) Wait();
    else if (view_.isAncestorOf(focused)) back_.reset();
    // What is around the page has it for a moment when the page goes.
    if (focused && !IsInPopup(focused) && !focused->isAncestorOf(&host_)) command_ = CommandOf(*focused);
}

void PageFocus::SetSelectedItem(BindableBase* item) {
    wish_ = {item, false};
    Wait();
}

void PageFocus::FocusItem(BindableBase* item) {
    wish_ = {item, true};
    Wait();
}

void PageFocus::FocusSelectedItem() {
    if (wish_) wish_->withKeyboard = true;  // it is still to come
    else if (QQuickItem* tile = FindSelectedTile()) Focus(*tile);
    else TakeKeyboard();  // for the first one that comes
}

void PageFocus::TakeKeyboard() {
    host_.forceActiveFocus(Qt::OtherFocusReason);
    initial_ = host_.window()->activeFocusItem();
    Wait();
}

/// Rows that come make a frame, too. At the first, everything has its place, and nobody has seen it yet.
void PageFocus::Wait() {
    end_ = Async::Clock::Current().Uptime() + patience;
    if (!frames_) frames_ = connect(host_.window(), &QQuickWindow::afterAnimating, this, &PageFocus::Try);
    host_.window()->update();
}

void PageFocus::Try() {
    const bool isOver = Async::Clock::Current().Uptime() > end_;
    if (isOver) back_.reset();
    const bool isAtHome = !IsLeftToUs() || (back_ ? Restore() : FocusFirstTile());
    const bool isFulfilled = !wish_ || Fulfil();
    if (!isOver && !(isAtHome && isFulfilled)) return;
    wish_.reset();
    disconnect(frames_);
    frames_ = {};
}

/// False as long as that which had the keyboard is not there.
bool PageFocus::Restore() {
    QQuickItem* focused = back_->focused ? back_->focused->Find(view_) : nullptr;
    const PageList list(focused);
    const bool isThere = list ? list.Count() > 0 : focused && focused->isVisible() && focused->isEnabled();
    if (isThere || !std::exchange(isPlaced_, true)) Place(*back_);
    if (back_->focused && !isThere) return false;
    const QPointer<Command> command = back_->command;
    const bool isLeftBehind = back_->isLeftBehind;
    back_.reset();
    if (list) focused = list.CurrentItem();
    if (!focused) return FocusFirstTile();
    if (isLeftBehind) FocusItemInSight(*focused);
    else focused->forceActiveFocus(Qt::OtherFocusReason);
    if (!command) return true;
    for (QQuickItem* item : GetItems(*host_.window()->contentItem()))
        if (item->isVisible() && CommandOf(*item) == command) item->forceActiveFocus(Qt::OtherFocusReason);
    return true;
}

void PageFocus::Place(const ScrollPositionBackState& position) {
    for (const auto& saved : position.lists)
        if (const PageList list(saved.path.Find(view_)); list && list.Count() > 0) Select(list, saved);
    for (const auto& [path, offset, place] : position.scrollers) {
        QQuickItem* scroller = path.Find(view_);
        if (!scroller) continue;
        const QPointF content = BeginningOf(*scroller) + offset;
        scroller->setProperty("contentX", content.x());
        scroller->setProperty("contentY", content.y());
        QMetaObject::invokeMethod(scroller, "returnToBounds");  // there may be less than there was
        if (!place.toList().isEmpty()) QMetaObject::invokeMethod(scroller, "restorePlace", Q_ARG(QVariant, place));
    }
    for (QQuickItem* item : GetItems(view_))
        if (PageList::IsList(item)) item->ensurePolished();  // its tiles are there in the same frame
}

bool PageFocus::FocusFirstTile() {
    QQuickItem* focused = host_.window()->activeFocusItem();
    const bool isForUs = focused == &host_ || focused == &view_ || !focused->isVisible() || IsAroundTiles(*focused);
    QQuickItem* first = isForUs ? FindSelectedTile() : focused;  // or the page knows better
    if (!first) return false;
    qmlEngine(&view_)
        ->singletonInstance<InputMode*>(qmlTypeId("Tavu.App", 1, 0, "InputMode"))
        ->ShowFocusForRemoteControl();
    first->forceActiveFocus(Qt::OtherFocusReason);
    return true;
}

/// Of the list that has the keyboard, or had it last, or else of the first one.
QQuickItem* PageFocus::FindSelectedTile() const {
    if (const PageList list(ListAround(LastFocused())); list) return list.CurrentItem();
    for (QQuickItem* item : GetItems(view_))
        if (const PageList list(item); list && item->isVisible() && list.CurrentItem() && !AreTabs(*item))
            return list.CurrentItem();
    return nullptr;
}

/// False as long as nothing shows what the page wants, or a popup has the keyboard.
bool PageFocus::Fulfil() {
    if (!wish_->item) return true;  // it has gone
    if (wish_->withKeyboard && IsInPopup(host_.window()->activeFocusItem())) return false;
    QQuickItem* item = FindItem(view_, wish_->item);
    if (item && wish_->withKeyboard) Focus(*item);
    return item != nullptr;
}

/// The user has not gone anywhere yet, or what he pressed there has gone, like the offer to load a list again.
bool PageFocus::IsLeftToUs() const {
    const QQuickItem* focused = host_.window()->activeFocusItem();
    return focused && (focused == &host_ || focused == &view_ || focused == initial_ ||
                       (view_.isAncestorOf(focused) && !focused->isVisible()));
}

/// What on this page had the keyboard last, and may still have it.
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
        const QPointF content(item->property("contentX").toReal(), item->property("contentY").toReal());
        position.scrollers.push_back({ItemPath(view_, *item), content - BeginningOf(*item), SavePlace(*item)});
    }
    QQuickItem* last = LastFocused();
    position.isLeftBehind = !ViewportTracker(*last).VisibleArea().intersects(last->boundingRect());
    if (QQuickItem* list = ListAround(last)) last = list;
    if (view_.isAncestorOf(last)) position.focused = ItemPath(view_, *last);
    return position;
}

}  // namespace Tavu
