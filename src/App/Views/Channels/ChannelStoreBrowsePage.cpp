#include "ChannelStoreBrowsePage.h"

#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/Facets/ProgressBarFacet.h>

namespace Tavu {

ChannelStoreBrowsePage::ChannelStoreBrowsePage() {
    Chrome().Commands()->Add(filter_);
    AddStandardAppBar(StandardAppBarButton::Default);
    AddFacet(Async::Make<ProgressBarFacet>());
    AddFacet(Async::Make<BackgroundArtFacet>());
}

/// Only now the data source knows the group, on which the filters depend.
void ChannelStoreBrowsePage::LoadState(NavigationMode mode) {
    SuspendResumePage::LoadState(mode);
    filter_->SetFilters(DataSource().Filters());
}

}  // namespace Tavu
