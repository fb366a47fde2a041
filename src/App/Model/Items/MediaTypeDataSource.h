#pragma once

#include "TavuItemDataSource.h"

#include <Net/Model/MediaType.h>

namespace Tavu {

/// What a player plays of one type of media: a line of the list that shows all types. Main thread only.
class MediaTypeDataSource : public TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString itemTitle READ ItemTitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(QString showImage READ ShowImage NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)
    Q_PROPERTY(bool isVideo READ IsVideo CONSTANT)

public:
    /// Fails with a `std::invalid_argument` without an item.
    MediaTypeDataSource(TavuNet::MediaType mediaType, std::shared_ptr<TavuNet::TavuItem> item);

    TavuNet::MediaType MediaType() const { return mediaType_; }
    /// The title of a film or photo; for everything else that of its show or artist.
    QString Title() const;
    /// The number of the episode, the album, or the year of the film.
    QString Subtitle() const;
    /// Empty for a film, whose title stands above.
    QString ItemTitle() const;

    // Pictures, as keys for `Picture.source`.
    QString Image() const;
    /// For an episode this is the picture of its show.
    QString ShowImage() const;
    QString Glyph() const;
    /// Its picture is a poster.
    bool IsVideo() const { return mediaType_ == TavuNet::MediaType::Video; }

private:
    const TavuNet::MediaType mediaType_;
};

}  // namespace Tavu
