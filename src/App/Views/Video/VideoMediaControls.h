#pragma once

#include <App/Pages/Playback/MediaWidget.h>
#include <Foundation/Pages/PageFacet.h>

namespace Tavu {

class VideoPlayerFacet;

/// Shows the video of a page in the desktop's media widget. To be added to the page after its `VideoPlayerFacet`. Main
/// thread only.
class VideoMediaControls : public PageFacet {
public:
    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;
    void OnNavigatedFrom(NavigationMode, IPageBase&) override { widget_->Clear(); }

private:
    void Show(const VideoPlayerFacet& player, const IPageBase& page);

    const std::shared_ptr<MediaWidget> widget_ = Async::Make<MediaWidget>();
};

}  // namespace Tavu
