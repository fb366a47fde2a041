#pragma once

#include <App/Pictures/TranscodedImageSource.h>
#include <Foundation/Pages/PageFacet.h>

namespace Tavu {

/// Art for behind a page, from the first attribute that has a picture; blurred, or dimmed if the user prefers that.
/// Empty when there is none.
TranscodedImageSource ToBackgroundArt(const TavuNet::TavuAddressableObject& object,
                                      ImageAttributes attributes = {"art", "thumb", "banner"});

/// Keeps the picture behind its page in `PageWishes`. Until a page says more, that is one of our own, the same in the
/// whole run.
class BackgroundArtFacet : public PageFacet {
public:
    /// Nothing means the default.
    void SetBackgroundArt(const std::shared_ptr<const TavuNet::TavuAddressableObject>& object);
    /// Again, since the user changed his mind about how it looks.
    void RefreshBackgroundArt() { SetBackgroundArt(object_); }

    void OnNavigatedTo(NavigationMode, IPageBase&) override { RefreshBackgroundArt(); }

private:
    std::shared_ptr<const TavuNet::TavuAddressableObject> object_;
};

}  // namespace Tavu
