#pragma once

#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/Pages/PageFacet.h>

namespace Tavu {

/// Keeps the picture behind its page in `PageWishes`: art of what the page shows, blurred, or dimmed if the user
/// prefers that. Until a page says more, it is one of our own, the same in the whole run. The shell fades from one to
/// the next.
class BackgroundArtFacet : public PageFacet {
public:
    /// The first of these attributes that has a picture, such as "art" and then "parentArt". Without an object, or when
    /// it has none of them, it is one of our own again; so it is for a server far away while the network costs.
    void SetBackgroundArt(const std::shared_ptr<const TavuNet::TavuAddressableObject>& object,
                          ImageAttributes attributes);
    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;

private:
    void RefreshBackgroundArt();

    TranscodedImageSource art_;  ///< empty for one of our own
};

}  // namespace Tavu
