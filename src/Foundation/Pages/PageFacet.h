#pragma once

#include "IPageBase.h"

namespace Tavu {

/// A behaviour that several pages share. A page tells its facets what happens to it, in the order in which they were
/// added. Made with `Async::Make`, and lives as long as its page. Main thread only.
class PageFacet : public Async::Object {
public:
    virtual ~PageFacet() = default;

    /// Null once the page is destroyed.
    IPageBase* Page() const { return page_; }
    void SetPage(IPageBase* page) { page_ = page; }

    virtual void OnNavigatedTo(NavigationMode, IPageBase&) {}
    virtual void OnNavigatedFrom(NavigationMode, IPageBase&) {}
    /// The visual items of the page were created, or destroyed.
    virtual void OnPageActivated() {}
    virtual void OnPageDeactivated() {}
    /// The application was resumed after a suspension.
    virtual void OnAppResumed() {}

    /// Whether the facet hears of loads while the page is not shown, too. A load may end after the user has opened
    /// another page, over which theme music must not begin, for example.
    virtual bool FollowsHiddenPage() const { return false; }

    // Loads. For a facet that `FollowsHiddenPage`, each `…ing` event is followed by exactly one of the two others of
    // its group.
    virtual void OnLoadingState() {}
    virtual void OnLoadedState() {}
    virtual void OnLoadedStateError() {}
    virtual void OnRefreshingState() {}
    virtual void OnRefreshedState() {}
    virtual void OnRefreshedStateError() {}
    /// The page is shown again with the data that it had.
    virtual void OnResumedState() {}

    // For loads that the page did not begin itself, such as the next part of a long list.
    virtual void OnLoadingStateOutOfBand() {}
    virtual void OnLoadedStateOutOfBand() {}
    virtual void OnLoadedStateOutOfBandError(const std::exception_ptr&) {}

private:
    IPageBase* page_ = nullptr;
};

}  // namespace Tavu
