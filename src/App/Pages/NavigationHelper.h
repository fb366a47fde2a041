#pragma once

#include "PageBase.h"
#include "PageFrame.h"

#include <QUrl>

namespace Tavu {

/// How pages of a type are made and shown.
struct PageType {
    QString name;  ///< "MoviePage"
    QUrl view;     ///< the QML file that shows them
    std::optional<NavigationPage> page;
    std::function<std::shared_ptr<PageBase>()> make;
};

/// Opens pages. Those that are not built yet have no entry in the table, and nobody goes there.
namespace NavigationHelper {

/// `RegisterPage<MoviePage>(url, NavigationPage::MoviePage)`: one line a page, in `Views/RegisterPages.cpp`.
template <class Page>
void RegisterPage(QUrl view, std::optional<NavigationPage> page = {});

/// Null when there is no such page.
const PageType* ToPageType(NavigationPage page);
const PageType* ToPageType(const QMetaObject& type);
/// What the breadcrumbs say of pages that always have the same name; empty for all others.
QString ToStaticPageName(NavigationPage page);

/// Opens a page in the frame of another one, after the event that asked for it. False when that was refused.
Async::Task<bool> NavigateSafelyAsync(std::shared_ptr<PageFrame> frame, const PageType* type,
                                      NavigationParameter parameter = {});
template <class Page>
Async::Task<bool> NavigateSafelyAsync(std::shared_ptr<PageFrame> frame, NavigationParameter parameter = {}) {
    return NavigateSafelyAsync(std::move(frame), ToPageType(Page::staticMetaObject), std::move(parameter));
}

}  // namespace NavigationHelper

}  // namespace Tavu
