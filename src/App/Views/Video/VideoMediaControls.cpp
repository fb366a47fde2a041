#include "VideoMediaControls.h"

#include "VideoPlayerFacet.h"

namespace Tavu {

void VideoMediaControls::OnNavigatedTo(NavigationMode, IPageBase& page) {
    const auto player = page.GetFacet<VideoPlayerFacet>();
    QObject::connect(player.get(), &VideoPlayerFacet::changed, page.PageScope().Context(),
                     [this, player = player.get(), &page] { Show(*player, page); });
}

void VideoMediaControls::Show(const VideoPlayerFacet& player, const IPageBase& page) {
    const auto item = qobject_cast<VideoPlayerPageDataSource*>(page.UntypedDataSource())->GetItem();
    if (!item) return;  // the page was left before its item was loaded
    const auto timeline = player.GetMediaTimelineData(TimelineDataTarget::Controller);
    widget_->Show(*item, timeline.value_or(TavuNet::TimelineData()), {player.CanSkipNext(), player.CanSkipPrevious()});
}

}  // namespace Tavu
