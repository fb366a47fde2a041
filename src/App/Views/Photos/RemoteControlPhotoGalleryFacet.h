#pragma once

#include "PhotoGalleryPageDataSource.h"

#include <App/Views/Players/RemotePlayback.h>

namespace Tavu {

/// Has the player that the user controls show the photos of a gallery. Who moves on in one of the two, moves on in the
/// other. Main thread only.
class RemoteControlPhotoGalleryFacet : public QObject, public Async::Object {
    Q_OBJECT
public:
    using Data = std::shared_ptr<PhotoGalleryPageDataSource>;

    /// Shows the photos there, unless they are there already.
    void Start(Data data);

    /// The page is left.
    void End();
    /// Null before the start, and after the end.
    const std::shared_ptr<RemotePlayback>& Playback() const { return playback_; }

private:
    void OnPhotoChanged();
    void OnChanged();
    void FollowQueue();

    Data data_;
    std::shared_ptr<RemotePlayback> playback_;
    QString shownAddress_;  ///< of the photo there, as far as anybody knows
};

}  // namespace Tavu
