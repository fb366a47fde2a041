#pragma once

#include "PageDataSource.h"

#include <App/Binding/ListModel.h>

#include <QElapsedTimer>
#include <QPersistentModelIndex>
#include <QPointer>
#include <QQuickItem>

namespace Tavu {

class TileView;

/// Where the user was on a page: what `PageDataSource::backState` holds once he has left it.
struct ScrollPositionBackState {
    struct List {
        QPointer<ListModel> model;
        int index = -1;  ///< of the tile that was selected, and its row, wherever that is now
        QPersistentModelIndex selected;
        QPersistentModelIndex previous;  ///< these two in case it has gone when he comes back
        QPersistentModelIndex next;
        std::vector<QPointF> offsets;  ///< of what scrolls the list, the innermost first
        bool hasFocus = false;
    };
    std::vector<List> lists;
};

/// Gives the keyboard its place on a page: the first tile when the user comes for the first time, and where he was when
/// he comes back, with everything scrolled as he left it. Rows may come late. It waits for them, but no longer than ten
/// seconds, and never takes the keyboard from where the user has gone meanwhile, or from a popup.
///
/// Lives as long as the visual items of the page, of which `view` is the outermost.
class PageFocus : public QObject {
public:
    /// `host` is the focus scope around `view`; `data` may be null.
    PageFocus(QQuickItem& host, QQuickItem& view, PageDataSource* data);
    ~PageFocus() override;

private:
    void OnFocusChanged();
    void Wait();
    void Try();
    bool Restore();
    bool FocusFirstTile();
    bool IsLeftToUs() const;
    ScrollPositionBackState GetPosition() const;

    QQuickItem& host_;
    QQuickItem& view_;
    PageDataSource* const data_;
    std::optional<ScrollPositionBackState> back_;  ///< until he is there again
    QPointer<QQuickItem> initial_;                 ///< what has the focus by the page's own wish
    QElapsedTimer waiting_;
    QMetaObject::Connection frames_;
};

}  // namespace Tavu
