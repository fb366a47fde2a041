#pragma once

#include <App/Pages/PageBase.h>

#include <QUrl>

namespace Tavu {

/// How pages of one type are made and shown.
struct PageType {
    QString name;  ///< "MoviePage", like the QML file
    QUrl view;
    std::optional<NavigationPage> page;
    std::function<std::shared_ptr<PageBase>()> make;
    std::vector<NavigationPage> otherPages = {};  ///< pages that the same class also serves as
};

/// Opens pages, by their type or by `NavigationPage`. Main thread only.
///
///     co_await NavigationHelper::NavigateSafelyAsync<MoviePage>(*this, item);
namespace NavigationHelper {

void RegisterPage(PageType type);
/// "MoviePage"
QString GetPageName(const QMetaObject& type);

/// Called for each page that a CMakeLists.txt of the application names. A page that others open by `NavigationPage`
/// defines it:
///
///     static constexpr auto Name = NavigationPage::Home;
///
/// A class that serves as several pages names the others in `OtherNames`, and tells by `Kind` which one it is now.
template <class Page>
void RegisterPage(const QUrl& view) {
    static_assert(QtPrivate::HasQ_OBJECT_Macro<Page>::Value, "its name is that of its Q_OBJECT");
    Page::RegisterSavedForm();
    std::optional<NavigationPage> name;
    if constexpr (requires { Page::Name; }) name = Page::Name;
    std::vector<NavigationPage> otherNames;
    if constexpr (requires { Page::OtherNames; }) otherNames.assign(Page::OtherNames.begin(), Page::OtherNames.end());
    RegisterPage({GetPageName(Page::staticMetaObject), view, name, [] { return Async::Make<Page>(); }, otherNames});
}

/// Null when there is no such page.
const PageType* ToPageType(NavigationPage page);
const PageType* ToPageType(const QString& name);
template <class Page>
const PageType* ToPageType() {
    return ToPageType(GetPageName(Page::staticMetaObject));
}

/// The titles in a trail of pages that always have the same one; empty for all other pages.
QString ToStaticPageName(NavigationPage page);

/// Opens a page in the frame of `page`. This happens in an event of its own, after the caller's. Returns false when
/// there is no such page, or when the current one cannot be left now. When the same page is open already, it stays, and
/// `OnNavigatedTo` is not called.
Async::Task<bool> NavigateSafelyAsync(const PageBase& page, const PageType* type, NavigationParameter parameter = {});
Async::Task<bool> NavigateSafelyAsync(PageFrame& frame, const PageType* type, NavigationParameter parameter = {});
template <class Page>
Async::Task<bool> NavigateSafelyAsync(const PageBase& page, NavigationParameter parameter = {}) {
    return NavigateSafelyAsync(page, ToPageType<Page>(), std::move(parameter));
}

/// Returns the page with content that the user sees, or waits for it: the shell may not be open yet, or hide the page
/// until the user has entered a PIN.
Async::Task<std::shared_ptr<PageBase>> WaitForNextPageAsync(std::stop_token token);

}  // namespace NavigationHelper

}  // namespace Tavu
