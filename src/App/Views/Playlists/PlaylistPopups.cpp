#include "PlaylistPopups.h"

#include "PlaylistCreatePopup.h"
#include "PlaylistPopup.h"

#include <App/Pages/PageBase.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/PlayQueues/PlayQueuePopup.h>
#include <Net/Devices/UserToken.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

namespace {

void PlaceAt(ModalDialogBase& popup, const QRectF& place) {
    if (!place.isEmpty()) popup.buttonOriginPoint = PageBase::GetDialogLocation(place);
    popup.horizontalPosition = ModalDialogBase::HorizontalPosition::LeftOfButton;
}

/// Ends with the visit to the page; what was begun is finished all the same.
Async::Task<> AddToPlaylistAsync(PageBase& page, PlaylistContent content, QRectF place, std::stop_token visit) {
    const TavuNet::UserSession user;
    const auto addition = Async::Make<PlaylistAddition>(content);
    auto outcome = PlaylistPopupOutcome::CreatePlaylist;
    if (!content.isSmart) {
        const auto playlists = Async::Make<PlaylistPopupDataSource>();
        {
            const ProgressBarScope busy(&page);
            co_await playlists->LoadForContentAsync(content);
        }
        Async::ThrowIfCanceled(visit);
        const auto popup = Async::Make<PlaylistPopup>(playlists, addition);
        PlaceAt(*popup, place);
        outcome = co_await popup->ShowAsync(visit);
    }
    if (outcome == PlaylistPopupOutcome::CreatePlaylist)
        co_await Async::Make<PlaylistCreatePopup>(addition)->ShowAsync(visit);
    if (addition->Result()) IPlaylistView::Current()->Open(page, addition->Result(), {});
    if (!addition->IsBusy()) co_return;
    // He did not wait for a slow server.
    co_await addition->WaitAsync();
    if (!addition->ErrorText().isEmpty() && !user.IsOver())
        co_await ShowSimpleDialogAsync(QObject::tr("Unable to add it"), addition->ErrorText());
}

}  // namespace

void PlaylistPopups::Open(IPageBase& page, std::shared_ptr<TavuNet::TavuItem> playlist, const QRectF& tile) {
    auto* shown = dynamic_cast<PageBase*>(&page);
    // Photos are looked at, not queued.
    if (!shown || playlist->GetEnum<TavuNet::PlaylistType>("playlistType") == TavuNet::PlaylistType::Photo) return;
    const auto popup = Async::Make<PlayQueuePopup>(*shown, std::move(playlist));
    PlaceAt(*popup, tile);
    TavuNet::LogExceptionIfFaulted(popup->ShowAsync(page.PageScope().Token()));
}

void PlaylistPopups::AddToPlaylist(PageBase& page, PlaylistContent content, const QRectF& place) {
    if (page.CanShowPopup())
        TavuNet::LogExceptionIfFaulted(AddToPlaylistAsync(page, std::move(content), place, page.PageScope().Token()));
}

}  // namespace Tavu
