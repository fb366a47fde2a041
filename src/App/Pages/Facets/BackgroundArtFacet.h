#pragma once

#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/Pages/PageFacet.h>

namespace Tavu {

/// Sets the background picture of its page in `PageChrome`: art of the item that the page shows, blurred, or dimmed if
/// the user prefers that. Without such art it is a built-in picture, the same one until the application ends. The shell
/// fades from one picture to the next.
class BackgroundArtFacet : public PageFacet {
public:
    /// Uses the first of these attributes that has a picture, such as "art" and then "parentArt". Shows the built-in
    /// picture without an object, when the object has none of them, and for a server outside the home while the network
    /// is metered.
    void SetBackgroundArt(const std::shared_ptr<const TavuNet::TavuAddressableObject>& object,
                          ImageAttributes attributes);
    void OnNavigatedTo(NavigationMode mode, IPageBase& page) override;

private:
    void RefreshBackgroundArt();

    TranscodedImageSource art_;  ///< empty for the built-in picture
};

}  // namespace Tavu
