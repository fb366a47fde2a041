#pragma once

#include "AlbumPageDataSource.h"

#include <App/Views/Details/RichMediaPageBase.h>

namespace Tavu {

/// An album and its songs.
class AlbumPage : public RichMediaPageBase<AlbumPageDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::AlbumPage;

    AlbumPage();

    /// Plays the album, beginning with this track.
    Q_INVOKABLE void PlayTrack(Tavu::TrackDataSource* track);
    Q_INVOKABLE void PlayMusicVideo(Tavu::TrackDataSource* track);
    /// Opens the context menu of a track; `place` is in window coordinates.
    Q_INVOKABLE void OpenTrackMenu(Tavu::TrackDataSource* track, QPointF place);
    bool OnAcceleratorKeyActivated(const QKeyEvent& event) override;
    void OnLoadedState() override;
};

}  // namespace Tavu
