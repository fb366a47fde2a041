#include "PageTrail.h"

#include "PageFrame.h"

#include <App/Pages/PlayCommands/PlayMedia.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

namespace {

Async::Task<> GoToAsync(NavigationItem place) {
    const auto page = &PageNavigation::Current;
    if (place.StaticPageType() && page()) {
        co_await page()->NavigateSafelyAsync(*place.StaticPageType(), {});
        co_return;
    }
    const auto target = co_await place.GetNavigationItemAsync();
    if (const auto item = GetItem(target); item && page()) co_await NavigateByItemAsync(*page(), item);
    const auto* queue = std::any_cast<std::shared_ptr<PlayQueue>>(&target);
    if (auto* shown = dynamic_cast<PageBase*>(page()); queue && shown)
        co_await PlayPlayQueueAsync(*shown, {.queue = *queue, .playbackOrigin = "playqueue"}, {},
                                    PagePlayMediaFlag::Quiet);
}

}  // namespace

QStringList PageTrail::Titles() const {
    QStringList titles;
    for (const NavigationItem& place : places_) titles << place.Title();
    return titles;
}

void PageTrail::Show(const std::vector<NavigationItem>& places) {
    const PageBase* before = &page_;
    do before = before->Frame() ? before->Frame()->PageBefore(*before) : nullptr;
    while (before && before->Wishes().Trail().Places().empty());
    places_ = ContinueTrail(before ? before->Wishes().Trail().Places() : std::vector<NavigationItem>(), places);
    emit placesChanged();
}

void PageTrail::GoTo(int place) const {
    if (place >= 0 && place < int(places_.size()))
        TavuNet::LogExceptionIfFaulted(GoToAsync(places_[std::size_t(place)]));
}

}  // namespace Tavu
