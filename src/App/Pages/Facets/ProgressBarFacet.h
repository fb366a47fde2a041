#pragma once

#include <App/Binding/ProgressBarScope.h>
#include <Foundation/Pages/PageFacet.h>

namespace Tavu {

/// Shows the progress bar of the page while its data loads anything, including the next window of a long list.
class ProgressBarFacet : public PageFacet {
public:
    bool FollowsHiddenPage() const override { return true; }
    void OnLoadingState() override { Increment(); }
    void OnLoadedState() override { Decrement(); }
    void OnLoadedStateError() override { Decrement(); }
    void OnRefreshingState() override { Increment(); }
    void OnRefreshedState() override { Decrement(); }
    void OnRefreshedStateError() override { Decrement(); }
    void OnLoadingStateOutOfBand() override { Increment(); }
    void OnLoadedStateOutOfBand() override { Decrement(); }
    void OnLoadedStateOutOfBandError(const std::exception_ptr&) override { Decrement(); }

private:
    void Increment() {
        if (const auto* page = dynamic_cast<IProgressBarControl*>(Page())) page->ProgressBar()->Increment();
    }
    void Decrement() {
        if (const auto* page = dynamic_cast<IProgressBarControl*>(Page())) page->ProgressBar()->Decrement();
    }
};

}  // namespace Tavu
