#pragma once

#include "TavuItemDataSource.h"

namespace Tavu {

/// What the line of a play queue or playlist says of its item. An episode stands under the name of its show. Main
/// thread only.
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

    /// An extra says what it is to its film: "Night Tram (Trailer)".
    QString Title() const;
    /// The year, the number of the episode, or the artist.
    QString Subtitle() const;
    /// In brackets; empty for everything else.
    QString EpisodeTitle() const;
    /// A picture, by the name that `Picture.source` takes.
    QString Thumb() const;
};

}  // namespace Tavu
