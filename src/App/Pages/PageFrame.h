#pragma once

#include "PageBase.h"

namespace Tavu {

struct PageType;

/// The pages that the user can go back and forward to, and the one in between that he sees. `PageHost` shows it in QML:
///
///     PageHost { frame: shell.innerFrame }
///
/// A page that was left keeps its data and loses its visual items. Made with `Async::Make`. Main thread only.
class PageFrame : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(Tavu::PageBase* currentPage READ CurrentPage NOTIFY navigated)

public:
    /// Null before the first navigation.
    PageBase* CurrentPage() const;

    // All of these answer at once, with false when nothing happened: the page cannot be left now, there is no other,
    // or the new one could not be made.

    /// Ends the way forward. `NavigationHelper` is for those who open pages with a parameter.
    bool Navigate(const PageType& type, const QString& parameterKey = {});
    bool GoBack();
    bool GoForward();
    /// Back to the first page, without a stop at those in between: nobody can come back to them, so they go.
    bool PopToRoot();

    bool CanGoBack() const;
    bool CanGoForward() const;
    int BackStackDepth() const;
    /// So that the pages of a former user do not come back.
    void ClearHistory();

signals:
    /// Another page is the current one.
    void navigated();
};

}  // namespace Tavu
