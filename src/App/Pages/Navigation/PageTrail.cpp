#include "PageTrail.h"

#include "PageFrame.h"

#include <App/Binding/ProgressBarScope.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Popups/Toast.h>
#include <Foundation/Pages/NavigateByItem.h>
#include <Foundation/Pages/PageNavigation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

namespace {

/// The server may have to be asked what is at that place. When the user leaves the page, this is canceled.
Async::Task<> GoToAsync(IPageBase* page, NavigationItem place, std::stop_token) {
    using TavuNet::LogExceptionIfFaulted;
    if (place.StaticPageType()) co_return LogExceptionIfFaulted(page->NavigateSafelyAsync(*place.StaticPageType(), {}));
    const ProgressBarScope busy(dynamic_cast<IProgressBarControl*>(page));
    const auto target = co_await place.GetNavigationItemAsync();
    if (!target.has_value())
        Toast::Show({.type = MessageType::Error, .content = QObject::tr("Can’t open %1").arg(place.Title())});
    if (const auto item = GetItem(target)) LogExceptionIfFaulted(NavigateByItemAsync(*page, item));
    const auto* queue = std::any_cast<std::shared_ptr<PlayQueue>>(&target);
    if (auto* shown = dynamic_cast<PageBase*>(page); queue && shown)
        LogExceptionIfFaulted(
            PlayPlayQueueAsync(*shown, {.queue = *queue, .playbackOrigin = "playqueue"}, {}, PagePlayMediaFlag::Quiet));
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
    while (before && before->Chrome().Trail().Places().empty());
    places_ = ContinueTrail(before ? before->Chrome().Trail().Places() : std::vector<NavigationItem>(), places);
    emit placesChanged();
}

void PageTrail::GoTo(int place) const {
    auto* page = PageNavigation::Current();
    if (page && place >= 0 && place < int(places_.size()))
        TavuNet::LogExceptionIfFaulted(GoToAsync(page, places_[std::size_t(place)], page->PageScope().Token()));
}

}  // namespace Tavu
