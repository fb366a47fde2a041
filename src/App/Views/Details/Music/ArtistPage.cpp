#include "ArtistPage.h"

#include "MusicPages.h"

#include <App/Pages/PlayCommands/PlayMedia.h>

namespace Tavu {

ArtistPage::ArtistPage() : RichMediaPageBase(TavuNet::MetadataType::Artist, RichMediaFacet::Kind::Music) {}

void ArtistPage::PlayExtra(ExtraDataSource* video) {
    TavuNet::LogExceptionIfFaulted(PlayVideoAtAsync(*this, video->Item(), video->Item()->Address(), "artist"));
}

bool ArtistPage::OnAcceleratorKeyActivated(const QKeyEvent& event) {
    return IsPlayAllKey(event) && (preplay_->Play(), true);
}

}  // namespace Tavu
