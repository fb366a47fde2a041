#include "PlaylistPopups.h"

#include "PlayQueuePopup.h"

#include <App/Pages/PageBase.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

void PlaylistPopups::Open(IPageBase& page, std::shared_ptr<TavuNet::TavuItem> playlist, const QRectF& tile) {
    auto* shown = dynamic_cast<PageBase*>(&page);
    // Photos are looked at, not queued.
    if (!shown || playlist->GetEnum<TavuNet::PlaylistType>("playlistType") == TavuNet::PlaylistType::Photo) return;
    const auto popup = Async::Make<PlayQueuePopup>(*shown, std::move(playlist));
    if (!tile.isEmpty()) popup->buttonOriginPoint = PageBase::GetDialogLocation(tile);
    popup->horizontalPosition = ModalDialogBase::HorizontalPosition::LeftOfButton;
    TavuNet::LogExceptionIfFaulted(popup->ShowAsync(page.PageScope().Token()));
}

}  // namespace Tavu
