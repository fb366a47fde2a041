#include "MoviePage.h"

#include "MovieReviewPopup.h"

#include <App/Model/Items/ITavuItemDataSource.h>
#include <App/Pages/PlayMedia.h>
#include <App/Pages/SelectedItem.h>
#include <Foundation/Metrics/FeatureReports.h>
#include <Net/Model/ItemQueries.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using TavuNet::LogExceptionIfFaulted;

MoviePage::MoviePage() : VideoPreplayPageBase(VideoPreplayFacet::HasTrailer::Yes) {}

TavuNet::MetricsRecord MoviePage::GetMetricsPageProperties() const {
    const auto& item = DataSource().Item();
    return {{"page", "preplay"},
            {"type", item && IsHomeVideo(*item) ? "homeVideo" : "movie"},
            {"context", DataSource().Origin()}};
}

void MoviePage::PlayExtra(ExtraDataSource* extra) {
    LogExceptionIfFaulted(PlayMediaAsync(
        *this, {.container = DataSource().ExtrasContainer(), .selectedItem = extra->Item(), .origin = "preplay"}));
}

void MoviePage::OpenReview(ReviewDataSource* review) {
    const auto popup = Async::Make<MovieReviewPopup>(*review);
    LogExceptionIfFaulted(popup->ShowAsync(PageScope().Token()));
}

void MoviePage::Search(CastDataSource* person) {
    ReportSearch("preplay");
    emit Wishes().searchRequested(person -> Name());
}

void MoviePage::OpenRelated(BindableBase* tile) {
    const auto* shown = dynamic_cast<ITavuItemDataSource*>(tile);
    if (shown) LogExceptionIfFaulted(NavigateBySelectedItemAsync(*this, tile, shown->Item()));
}

}  // namespace Tavu
