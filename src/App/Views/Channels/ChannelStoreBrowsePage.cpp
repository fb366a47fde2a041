#include "ChannelStoreBrowsePage.h"

#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/Facets/ProgressBarFacet.h>

namespace Tavu {

ChannelStoreBrowsePage::ChannelStoreBrowsePage() {
    Wishes().Commands()->Add(filter_);
    AddStandardAppBar(StandardAppBarButton::Default);
    AddFacet(Async::Make<ProgressBarFacet>());
    AddFacet(Async::Make<BackgroundArtFacet>());
}

/// By now the data knows which shelf it is about.
void ChannelStoreBrowsePage::LoadState(NavigationMode mode) {
    SuspendResumePage::LoadState(mode);
    filter_->SetFilters(DataSource().Filters());
}

}  // namespace Tavu
