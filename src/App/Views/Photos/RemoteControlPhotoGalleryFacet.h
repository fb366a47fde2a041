#pragma once

#include "PhotoGalleryPageDataSource.h"

#include <App/Pages/Playback/RemotePlayback.h>

namespace Tavu {

/// Shows the photos of a gallery on the player that the user controls. When the user moves on in one of the two, the
/// other one follows. Main thread only.
class RemoteControlPhotoGalleryFacet : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Data = std::shared_ptr<PhotoGalleryPageDataSource>;

    /// A player also reports a stop between two photos. Only when it has stopped for this long, the photos are over.
    static constexpr std::chrono::seconds LongestPause{3};

    /// Shows the photos there, unless they are there already.
    void Start(Data data);

    /// The user has left the page.
    void End();
    /// Null before the start, and after the end.
    const std::shared_ptr<RemotePlayback>& Playback() const { return playback_; }
    /// Whether the player has shown a photo yet. Until then it takes no orders about them.
    bool HasBegun() const { return hasBegun_; }

signals:
    /// The player does not show the photos any more.
    void ended();

private:
    void OnPhotoChanged();
    void OnChanged();
    void FollowQueue();
    void FollowStop();
    Async::Task<> EndLaterAsync(std::stop_token token);

    Data data_;
    std::shared_ptr<RemotePlayback> playback_;
    QString shownAddress_;  ///< the photo that the player shows, as far as we know
    bool hasBegun_ = false;
    std::optional<Async::Latest> pause_;  ///< the wait while the player reports a stop
};

}  // namespace Tavu
