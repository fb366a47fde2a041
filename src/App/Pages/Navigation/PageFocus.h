#pragma once

#include <App/Controls/Command.h>
#include <App/Pages/ItemPath.h>
#include <App/Pages/PageDataSource.h>

#include <QPersistentModelIndex>
#include <QPointer>
#include <QQuickItem>

namespace Tavu {

/// Where the user was on a page: what `PageBase::lastPlace` holds once he has left it.
struct ScrollPositionBackState {
    struct Scroller {
        ItemPath path;
        QPointF offset;
        QVariant place;  ///< of a `TileGrid`, which may have other columns when he comes back; else empty
    };
    struct List {
        ItemPath path;
        int index = -1;  ///< of the tile that was selected, and its row, wherever that is now
        QPersistentModelIndex selected;
        QPersistentModelIndex previous;  ///< these two in case it has gone when he comes back
        QPersistentModelIndex next;
    };
    std::vector<Scroller> scrollers;
    std::vector<List> lists;
    std::optional<ItemPath> focused;  ///< had the keyboard: a list, or whatever else there is on a page
    bool isLeftBehind = false;        ///< the wheel had taken that out of sight
    QPointer<Command> command;        ///< had it after that, in a bar beside the page
};

/// Gives the keyboard its place on a page: the first tile when the user comes for the first time, and where he was when
/// he comes back, with everything scrolled as he left it. A page does nothing for that, whatever is on it. Rows may
/// come late. It waits for them, but no longer than ten seconds, and never takes the keyboard from where the user has
/// gone meanwhile, or from a popup.
///
/// Lives as long as the visual items of the page, of which `view` is the outermost.
class PageFocus : public QObject {
public:
    /// `host` is the focus scope around `view`. `lastPlace` lives longer; `data` may be null.
    PageFocus(QQuickItem& host, QQuickItem& view, std::any& lastPlace, const PageDataSource* data);
    ~PageFocus() override;

    // What a page wants, see there.

    void SetSelectedItem(BindableBase* item);
    void FocusItem(BindableBase* item);
    void FocusSelectedItem();

private:
    struct Wish {
        QPointer<BindableBase> item;
        bool withKeyboard = false;
    };

    void TakeKeyboard();
    void OnFocusChanged();
    void Wait();
    void Try();
    bool Restore();
    void Place(const ScrollPositionBackState& position);
    bool FocusFirstTile();
    QQuickItem* FindSelectedTile() const;
    bool Fulfil();
    bool IsLeftToUs() const;
    QQuickItem* LastFocused() const;
    ScrollPositionBackState GetPosition() const;

    QQuickItem& host_;
    QQuickItem& view_;
    std::any& lastPlace_;
    std::optional<ScrollPositionBackState> back_;  ///< until he is there again
    bool isPlaced_ = false;                        ///< it is scrolled as it was
    std::optional<Wish> wish_;                     ///< until it is fulfilled
    QPointer<QQuickItem> initial_;                 ///< what has the focus by the page's own wish
    QPointer<Command> command_;                    ///< whose button has the keyboard, or had it before a popup
    std::chrono::milliseconds end_{};              ///< of its patience
    QMetaObject::Connection frames_;
};

}  // namespace Tavu
