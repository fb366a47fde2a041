#include "BackgroundArtFacet.h"

#include <App/Pages/PageBase.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/NetworkBehavior.h>
#include <Net/Http/TavuClient.h>

namespace Tavu {

namespace {

/// Background art is the largest picture of a page, so it is left out on metered connections. Another device that acts
/// as a server cannot blur it.
bool ShouldLoadArt(const TavuNet::TavuAddressableObject& object) {
    const auto client = object.Client();
    if (client && client->IsSecondaryServer() && !client->IsSelf()) return false;
    if (!client || client->Connection().type == TavuNet::TavuConnectionType::Local) return true;
    switch (TavuNet::GetBehavior()) {
        case TavuNet::NetworkBehavior::Normal: return true;
        case TavuNet::NetworkBehavior::Conservative:
            return !Preferences::Current()->UseBandwidthConservativelyOverMeteredNetworks();
        default: return false;
    }
}

}  // namespace

void BackgroundArtFacet::SetBackgroundArt(const std::shared_ptr<const TavuNet::TavuAddressableObject>& object,
                                          ImageAttributes attributes) {
    art_ = object && ShouldLoadArt(*object) ? ToTranscodedImageSource(*object, attributes) : TranscodedImageSource();
    RefreshBackgroundArt();
}

void BackgroundArtFacet::OnNavigatedTo(NavigationMode, IPageBase& page) {
    Preferences::Current()->DimBackgroundArt.Follow(page.PageScope().Context(), [this] { RefreshBackgroundArt(); });
}

void BackgroundArtFacet::RefreshBackgroundArt() {
    const bool isDimmed = Preferences::Current()->DimBackgroundArt();
    art_.filterOptions = isDimmed ? TranscodedImageSource::DimOptions : TranscodedImageSource::SuperBlurOptions;
    if (const auto* page = dynamic_cast<PageBase*>(Page())) page->Chrome().SetBackgroundArt(art_.Key());
}

}  // namespace Tavu
