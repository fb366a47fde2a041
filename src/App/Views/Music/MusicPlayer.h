#pragma once

#include "MusicPlayerPageDataSource.h"

#include <App/Pages/Facets/IMediaPlayerFacet.h>
#include <App/Pages/Playback/IMusicPlayer.h>
#include <Foundation/Pages/StaticFacet.h>

namespace Tavu {

/// What a `MusicPlayerPage` shows and commands: this device's music, or that of the player which the user controls.
/// Its data is kept fresh whether a page shows it or not. Main thread only.
class MusicPlayer : public QObject,
                    public StaticFacet<MusicPlayerPageDataSource>,
                    public IMediaPlayerFacet,
                    public IMusicPlayer {
    Q_OBJECT
public:
    using Time = std::chrono::milliseconds;

    /// See `IMusicPlayer::Get`.
    static std::shared_ptr<MusicPlayer> Get();

    bool CanSkipNext() const override { return dataSource_->CanSkipNext(); }
    bool CanSkipPrevious() const override { return dataSource_->CanSkipPrevious(); }
    bool IsAvailable() const override { return !dataSource_->Items().IsEmpty(); }
    /// The queue and the position from which another player can go on. The queue is null when there is none.
    PlayQueuePageNavigationParams GetPlaying() const;

protected:
    explicit MusicPlayer(Place place);
};

}  // namespace Tavu
