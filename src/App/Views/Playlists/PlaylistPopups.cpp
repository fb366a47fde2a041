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

void OpenPlaylist(PageBase& page, std::shared_ptr<TavuNet::TavuItem> playlist, const QRectF& tile) {
    // Photos have no play queue, so they are shown like those of an album.
    if (playlist->GetEnum<TavuNet::PlaylistType>("playlistType") == TavuNet::PlaylistType::Photo)
        return TavuNet::LogExceptionIfFaulted(
            page.NavigateSafelyAsync(NavigationPage::GenericContainerPage, std::move(playlist)));
    const auto popup = Async::Make<PlayQueuePopup>(page, std::move(playlist));
    PlaceAt(*popup, tile);
    TavuNet::LogExceptionIfFaulted(popup->ShowAsync(page.PageScope().Token()));
}

/// Shows the popups one after the other. They close when the user leaves the page, but requests that were begun are
/// completed.
Async::Task<> AddToPlaylistAsync(PageBase& page, PlaylistContent content, std::shared_ptr<PlaylistAddition> addition,
                                 QRectF place, std::stop_token visit) {
    auto outcome = PlaylistPopupOutcome::CreatePlaylist;
    if (!content.isSmart) {
        const auto playlists = Async::Make<PlaylistPopupDataSource>();
        {
            const ProgressBarScope busy(&page);
            co_await playlists->LoadForContentAsync(content);
        }
        Async::ThrowIfCanceled(visit);
        if (!page.CanShowPopup()) co_return;  // after a second press
        const auto popup = Async::Make<PlaylistPopup>(playlists, addition);
        PlaceAt(*popup, place);
        outcome = co_await popup->ShowAsync(visit);
    }
    if (outcome == PlaylistPopupOutcome::CreatePlaylist)
        co_await Async::Make<PlaylistCreatePopup>(addition)->ShowAsync(visit);
    if (addition->Result()) OpenPlaylist(page, addition->Result(), {});
}

/// Reports a failure that occurs after the user has closed the popups.
Async::Task<> TellOfFailureAsync(std::shared_ptr<PlaylistAddition> addition, Async::Task<> popups) {
    const TavuNet::UserSession user;
    co_await popups.Ended();
    if (!addition->IsBusy()) co_return;
    co_await addition->WaitAsync();
    if (!addition->ErrorText().isEmpty() && !user.IsOver())
        co_await ShowSimpleDialogAsync(QObject::tr("Unable to add this item"), addition->ErrorText());
}

}  // namespace

void PlaylistPopups::Open(IPageBase& page, std::shared_ptr<TavuNet::TavuItem> playlist, const QRectF& tile) {
    if (auto* shown = dynamic_cast<PageBase*>(&page)) OpenPlaylist(*shown, std::move(playlist), tile);
}

void PlaylistPopups::AddToPlaylist(PageBase& page, PlaylistContent content, const QRectF& place) {
    if (!page.CanShowPopup()) return;
    const auto addition = Async::Make<PlaylistAddition>(content);
    const auto popups = AddToPlaylistAsync(page, std::move(content), addition, place, page.PageScope().Token());
    TavuNet::LogExceptionIfFaulted(popups);
    TavuNet::LogExceptionIfFaulted(TellOfFailureAsync(addition, popups));
}

}  // namespace Tavu
