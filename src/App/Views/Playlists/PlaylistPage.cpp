#include "PlaylistPage.h"

#include <App/Pages/Facets/BackgroundArtFacet.h>
#include <Foundation/Pages/IPlaylistView.h>

namespace Tavu {

PlaylistPage::PlaylistPage() {
    AddStandardAppBar(StandardAppBarButton::Default);
    AddFacet(Async::Make<BackgroundArtFacet>());
}

void PlaylistPage::Open(DetailedItemDataSourceBase* playlist, const QRectF& place) {
    ReportItemClick(*playlist->Item());
    SetSelectedItem(playlist);
    IPlaylistView::Current()->Open(*this, playlist->Item(), place);
}

}  // namespace Tavu
