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
    std::vector<NavigationPage> otherPages = {};  ///< it is these, too
};

/// Opens pages, by their type or by `NavigationPage`. Main thread only.
///
///     co_await NavigationHelper::NavigateSafelyAsync<MoviePage>(*this, item);
namespace NavigationHelper {

void RegisterPage(PageType type);
/// "MoviePage"
QString GetPageName(const QMetaObject& type);

/// Each page that a folder of the application names in its CMakeLists.txt. One that others open by name says so:
///
///     static constexpr auto Name = NavigationPage::Home;
///
/// One that is several pages names the others in `OtherNames`, and tells by `Kind` which one it is now.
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

/// What trails call the pages that always have the same name; empty for all others.
QString ToStaticPageName(NavigationPage page);

/// Opens a page where `page` is one. This happens in an event of its own, when the one that asked for it is over. False
/// when nobody went there: there is no such page, or the present one cannot be left now. Where the same page is open
/// already, it stays, and nobody hears of a next one.
Async::Task<bool> NavigateSafelyAsync(const PageBase& page, const PageType* type, NavigationParameter parameter = {});
Async::Task<bool> NavigateSafelyAsync(PageFrame& frame, const PageType* type, NavigationParameter parameter = {});
template <class Page>
Async::Task<bool> NavigateSafelyAsync(const PageBase& page, NavigationParameter parameter = {}) {
    return NavigateSafelyAsync(page, ToPageType<Page>(), std::move(parameter));
}

/// The page with content that the user sees, or else the next: the shell may not be there yet, or hide it until he has
/// entered his PIN.
Async::Task<std::shared_ptr<PageBase>> WaitForNextPageAsync(std::stop_token token);

}  // namespace NavigationHelper

}  // namespace Tavu
