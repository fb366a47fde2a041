#pragma once

#include <App/Pages/PageBase.h>
#include <Core/Session/SuspensionManager.h>

#include <QSizeF>

namespace Tavu {

/// The pages that the user can go back and forward to, and the one in between that he sees. `PageHost` shows it in QML:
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
    /// One frame has the pages that count as where the user is (see `PageNavigation`). What is around it, or small
    /// within a page, is no such frame.
    enum class Role { Content, Other };

    explicit PageFrame(Role role = Role::Content) : role_(role) {}

    /// Null before the first navigation.
    PageBase* CurrentPage() const { return current_ < 0 ? nullptr : Current().get(); }
    /// For whoever shows it: the page goes after its visual items.
    std::shared_ptr<PageBase> KeepCurrentPage() const { return current_ < 0 ? nullptr : Current(); }

    // All of these answer at once, with false when nothing happened: the page cannot be left now, there is no other,
    // or the new one could not be made.

    /// `NavigationHelper` is for those who open pages with a parameter.
    bool Navigate(const PageType& type, const QString& parameterKey = {});
    bool GoBack() { return GoTo(current_ - 1, NavigationMode::Back); }
    /// Back from a page that shows what is gone: nobody can come forward to it, nor to those behind it.
    bool GoBackForGood();
    /// The same for all pages about something that is gone, or a part of it. The user may have gone on while a server
    /// was deleting.
    void Forget(const TavuNet::TavuItem& item);
    bool GoForward() { return GoTo(current_ + 1, NavigationMode::Forward); }
    /// Back to the first page, without a stop at those in between, to which nobody can come back then.
    bool PopToRoot();

    /// The page from which the user came to this one; null for the first.
    const PageBase* PageBefore(const PageBase& page) const;
    bool CanGoBack() const { return current_ > 0; }
    bool CanGoForward() const { return current_ + 1 < int(pages_.size()); }
    /// Those that the user can go back to, the oldest first, and the current one behind them.
    QStringList PageNames() const;
    int BackStackDepth() const { return std::max(current_, 0); }
    void ClearHistory();
    /// Home, with nothing before and behind it: for another user.
    void BeginAnew();
    /// The application ends: its pages wait for nothing any more, and no other opens.
    void Close();

    TavuNet::SavedDictionary SaveState() const override;
    void RestoreState(const TavuNet::SavedDictionary& state) override;

    LayoutAwareState LayoutState() const { return layoutState_; }
    QSizeF WindowSize() const { return windowSize_; }
    void SetWindowSize(QSizeF size);

signals:
    /// Another page is the current one, or others can be reached.
    void navigated();

private:
    using Pages = std::vector<std::shared_ptr<PageBase>>;

    const std::shared_ptr<PageBase>& Current() const { return pages_.at(std::size_t(current_)); }
    bool CanLeave(NavigationMode mode) const;
    /// Null when `prepare` says no, or when that fails.
    std::shared_ptr<PageBase> MakePage(const PageType& type, const std::function<bool(PageBase&)>& prepare);
    bool GoTo(int index, NavigationMode mode);
    /// The one way from a page to the next, which `change` makes the current one.
    void Move(NavigationMode mode, const std::function<void()>& change);
    void Drop(int first, int last);

    const Role role_;
    Pages pages_;  ///< the way back, the current one, the way forward
    int current_ = -1;
    bool isNavigating_ = false;  ///< pages that hear of it cannot go elsewhere
    bool isClosed_ = false;
    QSizeF windowSize_;
    LayoutAwareState layoutState_ = LayoutAwareState::None;
};

}  // namespace Tavu
