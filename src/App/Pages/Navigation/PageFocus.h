#pragma once

#include <App/Controls/Command.h>
#include <App/Pages/ItemPath.h>
#include <App/Pages/PageDataSource.h>
#include <Foundation/Library/ItemKeys.h>

#include <QBasicTimer>
#include <QPersistentModelIndex>
#include <QPointer>
#include <QQuickItem>

namespace Tavu {

/// Focus and scroll positions of a page that the user has left: the content of `PageBase::lastPlace`.
struct ScrollPositionBackState {
    struct Scroller {
        ItemPath path;
        QPointF offset;
        QVariant place;  ///< position in a `TileGrid`, which may have other columns later; otherwise empty
    };
    struct List {
        ItemPath path;
        int index = -1;  ///< the row of the selected tile when the user left
        QPersistentModelIndex selected;
        QPersistentModelIndex previous;  ///< the neighbours, in case the selected tile is removed
        QPersistentModelIndex next;
    };
    std::vector<Scroller> scrollers;
    std::vector<List> lists;
    std::optional<ItemPath> focused;  ///< had the focus: a list, or any other item of the page
    bool isScrolledAway = false;      ///< the user had scrolled that out of view with the wheel
    QPointer<Command> command;        ///< had the focus after that, in a bar beside the page

    /// What the user has seen last, when he has gone on from the item that he opened.
    struct Seen {
        ItemKey item;
        int distance = 0;  ///< from the opened item, in a list with the same order
    };
    std::optional<Seen> seen;
};

/// Sets the keyboard focus on a page: on the first tile when the user comes for the first time, and where it was when
/// the user comes back, with all scroll positions. Pages need no code of their own for that. Rows may load late: places
/// are restored within ten seconds, and the first tile gets the focus whenever it comes, but never from another item of
/// the page, or from a popup. A page has a second to load what comes above its first tile. When it is loaded, but has
/// no tile a second later, people with a keyboard begin at its first control.
///
/// Lives as long as the visual items of the page, of which `view` is the outermost.
class PageFocus : public QObject {
public:
    /// `host` is the focus scope around `view`. `lastPlace` lives longer; `data` may be null.
    PageFocus(QQuickItem& host, QQuickItem& view, std::any& lastPlace, const PageDataSource* data);
    ~PageFocus() override;

    /// When the user comes back to `lastPlace`, this item gets the focus, if it is in the same list as the one that he
    /// opened there.
    static void ComeBackTo(std::any& lastPlace, ScrollPositionBackState::Seen seen);
    /// When the user comes back to `lastPlace`, `list` is at this row instead of the one where he left it; at its
    /// beginning for -1. Another list that had the focus keeps it.
    static void ComeBackTo(std::any& lastPlace, const ListModel& list, int row);

    // Requests of the page: see the functions of the same names in `PageBase`.

    void SetSelectedItem(BindableBase* item);
    void FocusItem(BindableBase* item);
    void FocusSelectedItem();

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    struct Request {
        QPointer<BindableBase> item;
        bool withKeyboard = false;
    };

    void TakeKeyboard();
    void OnFocusChanged();
    void Wait();
    void Try();
    bool Restore();
    void RestorePosition(const ScrollPositionBackState& position);
    bool FocusFirstTile();
    QQuickItem* FindSelectedTile() const;
    bool Fulfil();
    bool IsFocusFree() const;
    bool IsAtNoItem() const;
    QQuickItem* LastFocused() const;
    ScrollPositionBackState GetPosition() const;

    QQuickItem& host_;
    QQuickItem& view_;
    std::any& lastPlace_;
    const QPointer<const PageDataSource> data_;
    std::optional<ScrollPositionBackState> toRestore_;  ///< what is still to be restored
    bool isPlaced_ = false;                             ///< the scroll positions are restored
    std::optional<Request> request_;                    ///< of the page, until it is carried out
    QPointer<QQuickItem> initial_;                      ///< the item that the page itself has given the focus
    QPointer<Command> command_;             ///< the command whose button has the focus, or had it before a popup
    QBasicTimer patience_;                  ///< runs while tiles may still come before the first one
    std::chrono::milliseconds deadline_{};  ///< when this stops waiting for the items of `toRestore_` and `request_`
    QMetaObject::Connection frameConnection_;
};

}  // namespace Tavu
