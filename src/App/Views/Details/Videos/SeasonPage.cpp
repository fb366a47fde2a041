#include "SeasonPage.h"

namespace Tavu {

SeasonPage::SeasonPage()
    : RichMediaPageBase(TavuNet::MetadataType::Season, RichMediaFacet::Kind::Video),
      siblings_(Async::Make<SiblingCommands>(*this, tr("Previous season"), tr("Next season"))) {
    AddFacet(Async::Make<BackgroundAudioFacet>());
}

}  // namespace Tavu
