#include "EpisodePage.h"

#include <App/Pages/BackgroundAudioFacet.h>

namespace Tavu {

EpisodePage::EpisodePage()
    : VideoPreplayPageBase(VideoPreplayFacet::HasTrailer::No),
      siblings_(Async::Make<SiblingCommands>(*this, tr("Previous episode"), tr("Next episode"))) {
    AddFacet(Async::Make<BackgroundAudioFacet>());
}

}  // namespace Tavu
