#include "EpisodePage.h"

#include "VideoPreplayFacet.h"

#include <App/Pages/Facets/BackgroundAudioFacet.h>

namespace Tavu {

EpisodePage::EpisodePage()
    : PreplayPageBase(TavuNet::MetadataType::Episode),
      siblings_(Async::Make<SiblingCommands>(*this, tr("Previous episode"), tr("Next episode"))) {
    using enum StandardAppBarButton;
    AddCommands(Async::Make<VideoPreplayFacet>(*this, VideoPreplayFacet::HasTrailer::No), Players | NowPlaying);
    AddFacet(Async::Make<BackgroundAudioFacet>());
}

}  // namespace Tavu
