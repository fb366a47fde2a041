#include "AlbumPage.h"

#include "MusicPages.h"

#include <App/Model/Items/LibraryItems.h>
#include <App/Pages/PlayCommands/PlayMedia.h>
#include <App/Pages/PlayCommands/PlayQueueMenus.h>

namespace Tavu {

using TavuNet::LogExceptionIfFaulted;

AlbumPage::AlbumPage() : RichMediaPageBase(TavuNet::MetadataType::Album, RichMediaFacet::Kind::Music) {}

void AlbumPage::PlayTrack(TrackDataSource* track) {
    LogExceptionIfFaulted(PlaySelectedMediaAsync(*this, DataSource().Container(), track, "album"));
}

void AlbumPage::PlayMusicVideo(TrackDataSource* track) {
    LogExceptionIfFaulted(PlayVideoAtAsync(*this, track->Item(), track->Item()->Get("primaryExtraKey"), "album"));
}

void AlbumPage::OpenTrackMenu(TrackDataSource* track, QPointF place) {
    auto commands = MakeItemMenu(*DataSource().PlayQueue(), *track, true);
    const auto add = [&, group = commands.size()](const char* name, const QString& text, const char* glyph,
                                                  auto execute) {
        const auto command = Async::Make<Command>(name, text, glyph);
        command->beginsGroup = commands.size() == group;
        connect(command.get(), &Command::triggered, this, execute);
        commands.push_back(command);
    };
    if (track->HasMusicVideo())
        add("musicVideo", tr("Music video"), "camera-video",
            [this, track, life = track->KeepAlive()] { PlayMusicVideo(track); });
    for (const TavuNet::TavuDirectory& directory : GetPlayableDirectories(*track->Item()))
        add("related", directory.Title(), "music-note-list",
            [this, key = directory.Key()] { DataSource().PlayQueue()->PlayDirectory(DataSource().Container(), key); });
    OpenFlyout(std::move(commands), {place, QSizeF()});
}

void AlbumPage::OnLoadedState() {
    RichMediaPageBase::OnLoadedState();
    if (auto* track = DataSource().SoughtTrack()) FocusItem(track);
}

bool AlbumPage::OnAcceleratorKeyActivated(const QKeyEvent& event) {
    return IsPlayAllKey(event) && (preplay_->Play(), true);
}

}  // namespace Tavu
