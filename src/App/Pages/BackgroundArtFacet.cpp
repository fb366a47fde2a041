#include "BackgroundArtFacet.h"

#include <App/Pages/PageBase.h>
#include <Foundation/Preferences/Preferences.h>

namespace Tavu {

TranscodedImageSource ToBackgroundArt(const TavuNet::TavuAddressableObject& object, ImageAttributes attributes) {
    const auto* preferences = Preferences::Current();
    const bool isDimmed = preferences && preferences->DimBackgroundArt();
    return ToTranscodedImageSource(
        object, attributes, isDimmed ? TranscodedImageSource::DimOptions : TranscodedImageSource::SuperBlurOptions);
}

void BackgroundArtFacet::SetBackgroundArt(const std::shared_ptr<const TavuNet::TavuAddressableObject>& object) {
    object_ = object;
    if (const auto* page = dynamic_cast<PageBase*>(Page()))
        page->Wishes().SetBackgroundArt(object ? ToBackgroundArt(*object).Key() : QString());
}

}  // namespace Tavu
