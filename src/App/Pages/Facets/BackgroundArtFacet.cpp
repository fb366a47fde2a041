#include "BackgroundArtFacet.h"

#include <App/Pages/PageBase.h>
#include <Foundation/Preferences/Preferences.h>

namespace Tavu {

void BackgroundArtFacet::SetBackgroundArt(const std::shared_ptr<const TavuNet::TavuAddressableObject>& object,
                                          ImageAttributes attributes) {
    art_ = object ? ToTranscodedImageSource(*object, attributes) : TranscodedImageSource();
    RefreshBackgroundArt();
}

void BackgroundArtFacet::OnNavigatedTo(NavigationMode, IPageBase& page) {
    Preferences::Current()->DimBackgroundArt.Follow(page.PageScope().Context(), [this] { RefreshBackgroundArt(); });
}

void BackgroundArtFacet::RefreshBackgroundArt() {
    const bool isDimmed = Preferences::Current()->DimBackgroundArt();
    art_.filterOptions = isDimmed ? TranscodedImageSource::DimOptions : TranscodedImageSource::SuperBlurOptions;
    if (const auto* page = dynamic_cast<PageBase*>(Page())) page->Wishes().SetBackgroundArt(art_.Key());
}

}  // namespace Tavu
