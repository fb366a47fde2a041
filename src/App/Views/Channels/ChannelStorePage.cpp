#include "ChannelStorePage.h"

#include "ChannelStoreBrowsePage.h"

#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <App/Pages/Facets/ProgressBarFacet.h>
#include <App/Pages/Navigation/NavigationHelper.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

ChannelStorePage::ChannelStorePage() {
    AddStandardAppBar(StandardAppBarButton::Default);
    AddFacet(Async::Make<ProgressBarFacet>());
    AddFacet(Async::Make<BackgroundArtFacet>());
}

void ChannelStorePage::OpenGroup(ChannelStorePageGroupDataSource* group) {
    const ChannelStoreBrowsePageNavigationParams parameters{.groupTitle = group->Title(),
                                                            .client = DataSource().Client(),
                                                            .address = group->Address(),
                                                            .art = DataSource().Art(),
                                                            .allowFilters = DataSource().HasFilters(*group)};
    TavuNet::LogExceptionIfFaulted(NavigationHelper::NavigateSafelyAsync<ChannelStoreBrowsePage>(*this, parameters));
}

}  // namespace Tavu
