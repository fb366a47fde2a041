#include "NavigationHelper.h"

#include "NavigationObjects.h"
#include "PageFrame.h"

#include <App/Popups/ModalDialog.h>
#include <Async/Thread.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Foundation/Pages/StaticFacet.h>
#include <Foundation/Texts/Resources.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/Log.h>
#include <Platform/Desktop/Listen.h>

#include <deque>

namespace Tavu {

namespace {

std::deque<PageType> pageTypes;  // a deque, since pointers to its elements stay valid

const PageType* FindPageType(const auto& condition) {
    const auto found = std::ranges::find_if(pageTypes, condition);
    return found == pageTypes.end() ? nullptr : &*found;
}

Async::Task<bool> NavigateAsync(QLatin1StringView from, QPointer<PageFrame> frame, const PageType* type,
                                NavigationParameter parameter) {
    co_await Async::Enter{Async::Home::Current()};
    if (!frame || !type) {
        TavuNet::Log(from).Warning("Could not find {0} while navigating to {1}. Cancelling navigation",
                                   type ? "frame" : "page", type ? type->name : QString("it"));
        co_return false;
    }
    // After a double click, or a click on the menu's entry for the current page, that page is open already. Players may
    // start again.
    const PageBase* current = frame->CurrentPage();
    if (current && &current->Type() == type && !current->IsMediaPlayerPage() && current->IsOpenedWith(parameter))
        co_return true;
    const QString key = NavigationObjects::Checkin(std::move(parameter));
    const bool isAccepted = frame->Navigate(*type, key);
    if (!isAccepted) NavigationObjects::Checkout(key);
    co_return isAccepted;
}

struct Arrival : StaticFacetBase {
    void OnNavigatedTo(NavigationMode, IPageBase&) override { came.Set(); }

    const Async::Completion<> came;
};

/// Waits until the user comes to another page, or the current one may not be hidden any more.
Async::Task<> WaitForOtherPageAsync(std::stop_token token) {
    const auto arrival = Async::Make<Arrival>();
    const QObject context;
    const auto notify = [came = arrival->came] { came.Set(); };
    QObject::connect(PopupHost::Current(), &PopupHost::changed, &context, notify);
    Platform::Listen(TavuNet::TavuServerManager::Current(), &TavuNet::TavuServerManager::myTavuAccountChanged, &context,
                     notify);
    co_await arrival->came.Awaited(token);
}

}  // namespace

void NavigationHelper::RegisterPage(PageType type) {
    if (!ToPageType(type.name)) pageTypes.push_back(std::move(type));
}

QString NavigationHelper::GetPageName(const QMetaObject& type) { return QString(type.className()).section(':', -1); }

const PageType* NavigationHelper::ToPageType(NavigationPage page) {
    return FindPageType(
        [&](const PageType& type) { return type.page == page || std::ranges::count(type.otherPages, page); });
}

const PageType* NavigationHelper::ToPageType(const QString& name) {
    return FindPageType([&](const PageType& type) { return type.name == name; });
}

QString NavigationHelper::ToStaticPageName(NavigationPage page) {
    switch (page) {
        case NavigationPage::ChannelsPage: return Resources::GetString("ChannelsPageDataSource_Title_Channels");
        case NavigationPage::WatchLaterPage: return Resources::GetString("WatchLaterPageDataSource_PageTitle");
        case NavigationPage::RecommendedPage: return Resources::GetString("RecommendedPageDataSource_PageTitle");
        default: return {};
    }
}

Async::Task<bool> NavigationHelper::NavigateSafelyAsync(const PageBase& page, const PageType* type,
                                                        NavigationParameter parameter) {
    TavuNet::Invariant::Assert(!page.IsTavuShell(), "the shell shows content in its inner frame");
    return NavigateAsync(page.ClassName(), page.Frame(), type, std::move(parameter));
}

Async::Task<bool> NavigationHelper::NavigateSafelyAsync(PageFrame& frame, const PageType* type,
                                                        NavigationParameter parameter) {
    return NavigateAsync(frame.ClassName(), &frame, type, std::move(parameter));
}

Async::Task<std::shared_ptr<PageBase>> NavigationHelper::WaitForNextPageAsync(std::stop_token token) {
    while (true) {
        const auto* page = dynamic_cast<PageBase*>(PageNavigation::Current());
        const bool isLocked = TavuNet::TavuServerManager::Current()->MyTavuAccount().isLocked;
        if (page && page->IsInPage() && !page->IsCovered() && !isLocked) co_return page->Frame()->KeepCurrentPage();
        co_await WaitForOtherPageAsync(token);
    }
}

}  // namespace Tavu
