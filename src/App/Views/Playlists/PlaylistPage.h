#pragma once

#include "PlaylistPopupDataSource.h"

#include <App/Pages/SuspendResumePage.h>

namespace Tavu {

/// All playlists of the primary server, with separate tabs for video and music.
class PlaylistPage : public SuspendResumePage<PlaylistPopupDataSource> {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("A PageFrame makes pages")

public:
    static constexpr auto Name = NavigationPage::PlaylistsPage;

    PlaylistPage();

    TavuNet::MetricsRecord GetMetricsPageProperties() const override { return {{"page", "playlists"}}; }

    /// `place` is the rectangle of the tile in window coordinates.
    Q_INVOKABLE void Open(Tavu::DetailedItemDataSourceBase* playlist, const QRectF& place);
};

}  // namespace Tavu
