#pragma once

#include <App/Pages/PageBase.h>
#include <Core/Session/SuspensionManager.h>

#include <QSizeF>

namespace Tavu {

/// The history of pages: the current one, and those that the user can go back and forward to. `PageHost` shows it in
/// QML:
///
///     PageHost { frame: shell.innerFrame }
///
/// A page that was left keeps its data and loses its visual items. Made with `Async::Make`. Main thread only.
class PageFrame : public BindableBase, public ISavedFrame {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::PageBase* currentPage READ CurrentPage NOTIFY navigated)
    Q_PROPERTY(bool canGoBack READ CanGoBack NOTIFY navigated)

public:
    /// The current page of the one `Content` frame is where the user is (see `PageNavigation`). Frames around that one,
    /// or small ones within a page, have the role `Other`.
    enum class Role { Content, Other };

    explicit PageFrame(Role role = Role::Content) : role_(role) {}

    /// Null before the first navigation.
    PageBase* CurrentPage() const { return current_ < 0 ? nullptr : Current().get(); }
    /// For `PageHost`: the page has to outlive its visual items.
    std::shared_ptr<PageBase> KeepCurrentPage() const { return current_ < 0 ? nullptr : Current(); }

    // All of these act at once, and return false when nothing happened: the current page cannot be left now, there is
    // no other, or the new one could not be made.

    /// To open a page with a parameter, use `NavigationHelper`.
    bool Navigate(const PageType& type, const QString& parameterKey = {});
    bool GoBack() { return GoTo(current_ - 1, NavigationMode::Back); }
    /// Goes back from a page whose item does not exist any more, and removes it and the pages after it.
    bool GoBackForGood();
    /// Removes all pages about an item that does not exist any more, or about a part of it, and leaves the current one
    /// if it is such a page. The user may have moved on while the server was deleting.
    void Forget(const TavuNet::TavuItem& item);
    bool GoForward() { return GoTo(current_ + 1, NavigationMode::Forward); }
    /// Goes back to the first page in one step, and removes all others.
    bool PopToRoot();

    /// The page from which the user came to `page`; null for the first one.
    PageBase* PageBefore(const PageBase& page) const;
    bool CanGoBack() const { return current_ > 0; }
    bool CanGoForward() const { return current_ + 1 < int(pages_.size()); }
    /// The names of the pages that the user can go back to, the oldest first, and then that of the current one.
    QStringList PageNames() const;
    int BackStackDepth() const { return std::max(current_, 0); }
    void ClearHistory();
    /// Opens the home page without any history, for another user.
    void BeginAnew();
    /// Called when the application ends: the pages stop waiting for anything, and no other page opens.
    void Close();

    TavuNet::SavedDictionary SaveState() const override;
    void RestoreState(const TavuNet::SavedDictionary& state) override;

    LayoutAwareState LayoutState() const { return layoutState_; }
    QSizeF WindowSize() const { return windowSize_; }
    void SetWindowSize(QSizeF size);

signals:
    /// The current page has changed, or the history.
    void navigated();

private:
    using Pages = std::vector<std::shared_ptr<PageBase>>;

    const std::shared_ptr<PageBase>& Current() const { return pages_.at(std::size_t(current_)); }
    bool CanLeave(NavigationMode mode) const;
    /// Null when `prepare` returns false or throws.
    std::shared_ptr<PageBase> MakePage(const PageType& type, const std::function<bool(PageBase&)>& prepare);
    bool GoTo(int index, NavigationMode mode);
    /// All navigation goes through this function. `change` sets the new current page.
    void Move(NavigationMode mode, const std::function<void()>& change);
    void Drop(int first, int last);

    const Role role_;
    Pages pages_;  ///< those to go back to, the current one, those to go forward to
    int current_ = -1;
    bool isNavigating_ = false;  ///< while pages are notified, they cannot navigate
    bool isClosed_ = false;
    QSizeF windowSize_;
    LayoutAwareState layoutState_ = LayoutAwareState::None;
};

}  // namespace Tavu
