#include "PageFocus.h"

#include <App/Controls/Tiles/TileView.h>
#include <App/Window/InputMode.h>
#include <App/Window/Shortcuts.h>
#include <Foundation/Preferences/Preferences.h>

#include <QQmlEngine>
#include <QQuickWindow>

namespace Tavu {

namespace {

constexpr std::chrono::milliseconds patience{10'000};

std::vector<TileView*> FindLists(const QQuickItem& item) {
    std::vector<TileView*> found;
    for (QQuickItem* child : item.childItems()) {
        if (auto* list = qobject_cast<TileView*>(child)) found.push_back(list);
        else std::ranges::copy(FindLists(*child), std::back_inserter(found));
    }
    return found;
}

/// What scrolls the list, the innermost first.
std::vector<QQuickItem*> FindScrollers(const TileView& list, const QQuickItem& page) {
    std::vector<QQuickItem*> found;
    for (QQuickItem* item = list.parentItem(); item; item = item == &page ? nullptr : item->parentItem())
        if (item->inherits("QQuickFlickable")) found.push_back(item);
    return found;
}

ScrollPositionBackState::List ToPosition(const TileView& list, const QQuickItem& page) {
    ListModel* model = list.Model();
    const int row = list.CurrentIndex();
    ScrollPositionBackState::List position{model, row, model->index(row), model->index(row - 1), model->index(row + 1)};
    for (const QQuickItem* scroller : FindScrollers(list, page))
        position.offsets.emplace_back(scroller->property("contentX").toReal(), scroller->property("contentY").toReal());
    return position;
}

void Scroll(TileView& list, const ScrollPositionBackState::List& position, const QQuickItem& page) {
    const QPersistentModelIndex* rows[] = {&position.selected, &position.previous, &position.next};
    const auto row = std::ranges::find_if(rows, &QPersistentModelIndex::isValid);
    list.SetCurrentIndex(row != std::end(rows) ? (*row)->row() : std::min(position.index, list.Model()->Count() - 1));
    const auto scrollers = FindScrollers(list, page);
    for (std::size_t i = 0; i < std::min(scrollers.size(), position.offsets.size()); ++i) {
        scrollers[i]->setProperty("contentX", position.offsets[i].x());
        scrollers[i]->setProperty("contentY", position.offsets[i].y());
        QMetaObject::invokeMethod(scrollers[i], "returnToBounds");  // there may be less than there was
    }
    list.ensurePolished();  // its tiles are there in the same frame
    if (QQuickItem* tile = list.CurrentTile()) tile->setFocus(true);
}

}  // namespace

PageFocus::PageFocus(QQuickItem& host, QQuickItem& view, PageDataSource* data) : host_(host), view_(view), data_(data) {
    if (const auto* back = data ? std::any_cast<ScrollPositionBackState>(&data->backState) : nullptr) {
        back_ = *back;
        data->backState.reset();
    }
    if (!IsInPopup(host.window()->activeFocusItem())) {
        host.forceActiveFocus(Qt::OtherFocusReason);
        initial_ = host.window()->activeFocusItem();
    }
    connect(host.window(), &QQuickWindow::activeFocusItemChanged, this, &PageFocus::OnFocusChanged);
    if (data) connect(data, &PageDataSource::isDataLoadedChanged, this, &PageFocus::Wait);
    Wait();
}

PageFocus::~PageFocus() {
    disconnect(frames_);
    if (!data_) return;
    if (!back_) back_ = GetPosition();
    if (!back_->lists.empty()) data_->backState = *back_;
}

void PageFocus::OnFocusChanged() {
    const QQuickItem* focused = host_.window()->activeFocusItem();
    if (IsLeftToUs()) Wait();
    else if (view_.isAncestorOf(focused)) back_.reset();
}

/// Rows that come make a frame, too. At the first, everything has its place, and nobody has seen it yet.
void PageFocus::Wait() {
    waiting_.start();
    if (!frames_) frames_ = connect(host_.window(), &QQuickWindow::afterAnimating, this, &PageFocus::Try);
    host_.window()->update();
}

void PageFocus::Try() {
    if (waiting_.hasExpired(patience.count())) back_.reset();
    else if (!IsLeftToUs() || !(back_ ? Restore() : FocusFirstTile())) return;
    disconnect(frames_);
    frames_ = {};
}

bool PageFocus::Restore() {
    const auto lists = FindLists(view_);
    TileView* focused = nullptr;
    for (const auto& position : back_->lists) {
        const auto list = std::ranges::find(lists, position.model.data(), &TileView::Model);
        const bool isThere = list != lists.end() && position.model && position.model->Count() > 0;
        if (position.hasFocus && !isThere) return false;
        if (!isThere) continue;
        Scroll(**list, position, view_);
        if (position.hasFocus) focused = *list;
    }
    back_.reset();
    if (focused && focused->CurrentTile()) focused->CurrentTile()->forceActiveFocus(Qt::OtherFocusReason);
    return true;
}

bool PageFocus::FocusFirstTile() {
    const QQuickItem* focused = host_.window()->activeFocusItem();
    if (focused != &host_ && focused != &view_) return true;  // the page knows better
    for (const TileView* list : FindLists(view_)) {
        if (!list->isVisible() || !list->CurrentTile()) continue;
        const auto* preferences = Preferences::Current();
        if (preferences && preferences->RemoteControlFriendlyInterface())
            qmlEngine(&view_)->singletonInstance<InputMode*>(qmlTypeId("Tavu.App", 1, 0, "InputMode"))->ShowKeyboard();
        list->CurrentTile()->forceActiveFocus(Qt::OtherFocusReason);
        return true;
    }
    return false;
}

/// The user has not gone anywhere yet.
bool PageFocus::IsLeftToUs() const {
    const QQuickItem* focused = host_.window()->activeFocusItem();
    return focused && (focused == &host_ || focused == &view_ || focused == initial_);
}

ScrollPositionBackState PageFocus::GetPosition() const {
    const QQuickItem* last = &host_;  // had the keyboard on this page, and may still have it
    while (last->isFocusScope() && last->scopedFocusItem()) last = last->scopedFocusItem();
    ScrollPositionBackState position;
    for (const TileView* list : FindLists(view_)) {
        if (!list->Model() || list->CurrentIndex() < 0) continue;
        position.lists.push_back(ToPosition(*list, view_));
        position.lists.back().hasFocus = list->isAncestorOf(last);
    }
    return position;
}

}  // namespace Tavu
