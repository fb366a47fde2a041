#include "PageHost.h"

#include "NavigationHelper.h"

#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickWindow>

using TavuNet::LogExceptionIfThrown;

namespace Tavu {

PageHost::~PageHost() { Clear(); }

void PageHost::SetFrame(PageFrame* frame) {
    if (frame == frame_) return;
    if (frame_) disconnect(frame_, nullptr, this, nullptr);
    frame_ = frame;
    if (frame) connect(frame, &PageFrame::navigated, this, &PageHost::ShowLater);
    emit frameChanged();
    ShowLater();
}

void PageHost::componentComplete() {
    QQuickItem::componentComplete();
    ShowLater();
}

void PageHost::geometryChange(const QRectF& newGeometry, const QRectF& oldGeometry) {
    QQuickItem::geometryChange(newGeometry, oldGeometry);
    // A page that was left keeps its size until its scroll positions are saved: the next page may change the width of
    // the menu.
    if (item_ && frame_ && frame_->CurrentPage() == page_.get()) item_->setSize(newGeometry.size());
    if (frame_) frame_->SetWindowSize(window() ? window()->size() : newGeometry.size());
}

/// Waits for the next event, because a page is mostly left by a press on one of its own items, which is still handling
/// that. Besides, a page that is left again at once need not be shown.
void PageHost::ShowLater() { QMetaObject::invokeMethod(this, &PageHost::Show, Qt::QueuedConnection); }

void PageHost::Show() {
    const auto page = frame_ && isComponentComplete() ? frame_->KeepCurrentPage() : nullptr;
    if (page == page_) return;
    Clear();
    page_ = page;
    if (!page) return emit itemChanged();
    // The page sends its requests to the server first, so that they are under way while its items are created.
    LogExceptionIfThrown([&] { page->OnPageActivated(); });
    item_ = MakePageItem(*page);
    if (item_ && window() && !page->IsTavuShell()) {
        focus_ = std::make_unique<PageFocus>(*this, *item_, page->lastPlace,
                                             qobject_cast<PageDataSource*>(page->UntypedDataSource()));
        connect(page.get(), &PageBase::itemSelectionRequested, focus_.get(), &PageFocus::SetSelectedItem);
        connect(page.get(), &PageBase::itemFocusRequested, focus_.get(), &PageFocus::FocusItem);
        connect(page.get(), &PageBase::selectedItemFocusRequested, focus_.get(), &PageFocus::FocusSelectedItem);
        connect(
            window(), &QQuickWindow::activeFocusItemChanged, focus_.get(), [this] { TakeLostFocus(); },
            Qt::QueuedConnection);
    }
    emit itemChanged();
}

/// When the item that has the focus is destroyed, such as a command for selected items once none is selected, an item
/// around the page gets it. No arrow key leads on from there, so the page takes it then, unless the user has just left:
/// the next page begins by itself. A button that is only disabled for a while gets the focus back without this.
void PageHost::TakeLostFocus() {
    const QQuickItem* focused = window() ? window()->activeFocusItem() : nullptr;
    const bool isLost = focused && focused->isAncestorOf(this) && !focused->scopedFocusItem();
    if (isLost && isVisible() && frame_ && frame_->CurrentPage() == page_.get()) forceActiveFocus(Qt::OtherFocusReason);
}

void PageHost::Clear() {
    focus_.reset();
    item_.reset();
    if (const auto page = std::exchange(page_, nullptr)) LogExceptionIfThrown([&] { page->OnPageDeactivated(); });
}

std::unique_ptr<QQuickItem> PageHost::MakePageItem(PageBase& page) {
    QVariantMap properties{{"page", QVariant::fromValue(&page)}};
    if (QObject* dataSource = page.UntypedDataSource())
        properties.insert("dataSource", QVariant::fromValue(dataSource));
    if (auto item = MakeItem(page.Type().view, properties)) return item;
    return MakeItem(QUrl("qrc:/qt/qml/Tavu/App/Pages/PageError.qml"),
                    {{"page", QVariant::fromValue(&page)}, {"frame", QVariant::fromValue(frame_.data())}});
}

std::unique_ptr<QQuickItem> PageHost::MakeItem(const QUrl& view, const QVariantMap& properties) {
    QQmlComponent component(qmlEngine(this), view);
    std::unique_ptr<QObject> object(component.isReady() ? component.createWithInitialProperties(properties) : nullptr);
    auto* item = qobject_cast<QQuickItem*>(object.get());
    if (!item) {
        TavuNet::Log("PageHost").Error("Nothing to see of {0}: {1}", view.fileName(), component.errorString());
        return nullptr;
    }
    static_cast<void>(object.release());
    item->setParentItem(this);
    item->setSize(size());
    return std::unique_ptr<QQuickItem>(item);
}

}  // namespace Tavu
