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

    /// The album, beginning with this song.
    Q_INVOKABLE void PlayTrack(Tavu::TrackDataSource* track);
    Q_INVOKABLE void PlayMusicVideo(Tavu::TrackDataSource* track);
    /// What else can be done with it; `place` is in the window.
    Q_INVOKABLE void OpenTrackMenu(Tavu::TrackDataSource* track, QPointF place);
    bool OnAcceleratorKeyActivated(const QKeyEvent& event) override;
};

}  // namespace Tavu
