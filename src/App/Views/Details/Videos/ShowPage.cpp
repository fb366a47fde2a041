#include "ShowPage.h"

namespace Tavu {

ShowPage::ShowPage() : RichMediaPageBase(TavuNet::MetadataType::Show, RichMediaFacet::Kind::Video) {
    AddFacet(Async::Make<BackgroundAudioFacet>());
}

}  // namespace Tavu
