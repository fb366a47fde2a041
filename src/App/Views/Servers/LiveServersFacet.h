#pragma once

#include <Foundation/Pages/PageFacet.h>

namespace Tavu {

/// For pages that show how servers are reached: searches for servers when the user opens the page and, while it is
/// open, shows what this search and all other tests find out.
class LiveServersFacet : public PageFacet {
public:
    /// `show` sends no requests, and shows what is known every `period`.
    LiveServersFacet(std::chrono::milliseconds period, std::function<void()> show)
        : period_(period), show_(std::move(show)) {}

    void LookForServers();
    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;

private:
    Async::Task<> LookForServersAsync();
    Async::Task<> ShowNowAndThenAsync(std::stop_token visit);

    const std::chrono::milliseconds period_;
    const std::function<void()> show_;
};

}  // namespace Tavu
