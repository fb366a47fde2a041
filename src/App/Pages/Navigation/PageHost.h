#pragma once

#include "PageFocus.h"
#include "PageFrame.h"

#include <App/Window/Scrolling.h>

#include <QQuickItem>

namespace Tavu {

/// Shows the current page of a frame: creates the items that its QML file describes, gives them the properties `page`
/// and, if there is one, `dataSource`, and destroys them when the user leaves. Shows an error message in place of a
/// page whose items cannot be created.
class PageHost : public QQuickItem {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Tavu::PageFrame* frame READ Frame WRITE SetFrame NOTIFY frameChanged REQUIRED)
    Q_PROPERTY(QQuickItem* item READ Item NOTIFY itemChanged)

public:
    PageHost() { setFlag(ItemIsFocusScope); }
    ~PageHost() override;

    PageFrame* Frame() const { return frame_; }
    void SetFrame(PageFrame* frame);
    /// Null while there is no page.
    QQuickItem* Item() const { return item_.get(); }

signals:
    void frameChanged();
    void itemChanged();

protected:
    void componentComplete() override;
    void geometryChange(const QRectF& newGeometry, const QRectF& oldGeometry) override;
    void wheelEvent(QWheelEvent* event) override { ScrollBelow(*this, *event); }

private:
    void ShowLater();
    void Show();
    void TakeLostFocus();
    void Clear();
    std::unique_ptr<QQuickItem> MakePageItem(PageBase& page);
    /// Logs a failure and returns null then.
    std::unique_ptr<QQuickItem> MakeItem(const QUrl& view, const QVariantMap& properties);

    QPointer<PageFrame> frame_;
    std::shared_ptr<PageBase> page_;  ///< outlives its items
    std::unique_ptr<QQuickItem> item_;
    std::unique_ptr<PageFocus> focus_;
};

}  // namespace Tavu
