#pragma once

#include <App/Pictures/PictureStore.h>
#include <Foundation/Pages/PageFacet.h>
#include <Platform/MediaControls.h>

namespace Tavu {

class VideoPlayerFacet;

/// Shows the video that plays on a page in the desktop's media widget. Comes after its `VideoPlayerFacet`. Main thread
/// only.
class VideoMediaControls : public PageFacet, public PictureViewer {
public:
    ~VideoMediaControls() override { GiveUpArt(); }

    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;
    void OnNavigatedFrom(NavigationMode mode, IPageBase& page) override;

private:
    void Show(const VideoPlayerFacet& player, const IPageBase& page);
    void BringArt(const QString& source);
    void GiveUpArt();
    bool IsInSight() const override { return true; }
    void OnPictureArrived(const QImage& picture) override;
    Async::Task<> ShowArtAsync(QImage picture, std::stop_token token);
    void ShowOnDesktop() const;

    Platform::MediaControls::Playing playing_;
    PictureRequest art_;
    Async::Latest writing_{Token()};
};

}  // namespace Tavu
