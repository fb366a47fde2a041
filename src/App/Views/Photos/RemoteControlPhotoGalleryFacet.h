#pragma once

#include "PhotoGalleryPageDataSource.h"

#include <App/Views/Players/RemotePlayback.h>

namespace Tavu {

/// Shows the photos of a gallery on the player that the user controls. When the user moves on in one of the two, the
/// other one follows. Main thread only.
class RemoteControlPhotoGalleryFacet : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Data = std::shared_ptr<PhotoGalleryPageDataSource>;

    /// Shows the photos there, unless they are there already.
    void Start(Data data);

    /// The user has left the page.
    void End();
    /// Null before the start, and after the end.
    const std::shared_ptr<RemotePlayback>& Playback() const { return playback_; }

private:
    void OnPhotoChanged();
    void OnChanged();
    void FollowQueue();

    Data data_;
    std::shared_ptr<RemotePlayback> playback_;
    QString shownAddress_;  ///< the photo that the player shows, as far as we know
};

}  // namespace Tavu
