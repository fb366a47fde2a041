#include "MoviePage.h"

#include "MovieReviewPopup.h"
#include "VideoPreplayFacet.h"

#include <Foundation/Metrics/FeatureReports.h>
#include <Net/Model/ItemQueries.h>

namespace Tavu {

using TavuNet::LogExceptionIfFaulted;

MoviePage::MoviePage() : PreplayPageBase(TavuNet::MetadataType::Movie) {
    using enum StandardAppBarButton;
    AddCommands(Async::Make<VideoPreplayFacet>(*this, VideoPreplayFacet::HasTrailer::Yes), Players | NowPlaying);
}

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
    const QString name = person->Name();
    emit Chrome().searchRequested(name);
}

}  // namespace Tavu
