#include "AlbumPage.h"

#include "MusicPages.h"

#include <App/Pages/PlayCommands/PlayQueueMenus.h>

namespace Tavu {

using TavuNet::LogExceptionIfFaulted;

AlbumPage::AlbumPage() : RichMediaPageBase(TavuNet::MetadataType::Album, RichMediaFacet::Kind::Music) {}

void AlbumPage::PlayTrack(TrackDataSource* track) {
    LogExceptionIfFaulted(PlaySelectedMediaAsync(*this, DataSource().Container(), track, "album"));
}

void AlbumPage::PlayMusicVideo(TrackDataSource* track) {
    LogExceptionIfFaulted(PlayMusicVideoAsync(*this, track->Item(), track->Item()->Get("primaryExtraKey"), "album"));
}

void AlbumPage::OpenTrackMenu(TrackDataSource* track, QPointF place) {
    auto commands = MakeItemMenu(*DataSource().PlayQueue(), *track, true);
    bool beginsGroup = true;
    for (const TavuNet::TavuDirectory& directory : track->Related()) {
        const auto command = Async::Make<Command>("related", directory.Title(), "music-note-list");
        command->beginsGroup = std::exchange(beginsGroup, false);
        connect(command.get(), &Command::triggered, this, [this, key = directory.Key()] {
            DataSource().PlayQueue()->PlayDirectory(DataSource().Container(), key);
        });
        commands.push_back(command);
    }
    OpenFlyout(std::move(commands), {place, QSizeF()});
}

bool AlbumPage::OnAcceleratorKeyActivated(const QKeyEvent& event) {
    return IsPlayAllKey(event) && (preplay_->Play(), true);
}

}  // namespace Tavu
