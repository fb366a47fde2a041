#pragma once

#include "IPageBase.h"

namespace Tavu {

/// A behaviour that many pages have: a page tells its facets what happens to it, in the order in which they were added.
/// Made with `Async::Make`, lives as long as its page. Main thread only.
class PageFacet : public Async::Object {
public:
    virtual ~PageFacet() = default;

    /// Null once the page has gone.
    IPageBase* Page() const { return page_; }
    void SetPage(IPageBase* page) { page_ = page; }

    virtual void OnNavigatedTo(NavigationMode, IPageBase&) {}
    virtual void OnNavigatedFrom(NavigationMode, IPageBase&) {}
    /// The page has its visual items, or has them no more.
    virtual void OnPageActivated() {}
    virtual void OnPageDeactivated() {}
    /// The application works again after a suspension.
    virtual void OnAppResumed() {}

    // Every `…ing` is followed by exactly one of the two others.
    virtual void OnLoadingState() {}
    virtual void OnLoadedState() {}
    virtual void OnLoadedStateError() {}
    virtual void OnRefreshingState() {}
    virtual void OnRefreshedState() {}
    virtual void OnRefreshedStateError() {}
    /// The page is there again with the data that it had.
    virtual void OnResumedState() {}

    // Loads that the page did not begin, as for the next window of a long list.
    virtual void OnLoadingStateOutOfBand() {}
    virtual void OnLoadedStateOutOfBand() {}
    virtual void OnLoadedStateOutOfBandError(const std::exception_ptr&) {}

private:
    IPageBase* page_ = nullptr;
};

}  // namespace Tavu
