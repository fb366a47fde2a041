#include "LiveServersFacet.h"

#include <App/Binding/ProgressBarScope.h>
#include <Foundation/Servers/ServerFinder.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using TavuNet::TavuServerManager;

void LiveServersFacet::LookForServers() { TavuNet::LogExceptionIfFaulted(LookForServersAsync()); }

Async::Task<> LiveServersFacet::LookForServersAsync() {
    const ProgressBarScope busy(dynamic_cast<IProgressBarControl*>(Page()));
    if (auto* finder = IServerFinder::Current())
        co_await TavuNet::AwaitAndIgnoreCancellation(finder->LookForServersAsync());
}

void LiveServersFacet::OnNavigatedTo(NavigationMode, IPageBase& page) {
    Async::Scope& visit = page.PageScope();
    Platform::Listen(TavuServerManager::Current(), &TavuServerManager::connectionDiscovered, visit.Context(), show_);
    TavuNet::LogExceptionIfFaulted(ShowNowAndThenAsync(visit.Token()));
    LookForServers();
}

Async::Task<> LiveServersFacet::ShowNowAndThenAsync(std::stop_token visit) {
    while (true) {
        show_();
        co_await Async::Clock::Current().DelayAsync(period_, visit);
    }
}

}  // namespace Tavu
