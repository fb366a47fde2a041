#pragma once

#include "TavuItemDataSource.h"

namespace Tavu {

/// The data of a line in a play queue or playlist. An episode has the title of its show. Main thread only.
class PlayQueueItemDataSource : public TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString episodeTitle READ EpisodeTitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString thumb READ Thumb NOTIFY propertiesChanged)

public:
    using TavuItemDataSource::TavuItemDataSource;

    /// The title of an extra includes its kind: "Night Tram (Trailer)".
    QString Title() const;
    /// The year, the number of the episode, or the artist.
    QString Subtitle() const;
    /// The title of the episode itself, in brackets where it follows a number; empty for everything else.
    QString EpisodeTitle() const;
    /// A picture, as a key for `Picture.source`.
    QString Thumb() const;
};

}  // namespace Tavu
