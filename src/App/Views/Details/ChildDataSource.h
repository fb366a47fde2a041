#pragma once

#include <App/Model/Items/DetailedItemDataSourceBase.h>
#include <App/Model/Items/LibraryItems.h>

namespace Tavu {

/// A tile on the page of the parent: a season of a show, an episode of a season, an album of an artist. It shows its
/// own title first, because the parent's title is that of the page.
class ChildDataSource : public Tavu::DetailedItemDataSourceBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    using DetailedItemDataSourceBase::DetailedItemDataSourceBase;

    QString Title() const override { return Item() ? GetTitleOrNumber(*Item()) : QString(); }
    /// "Episode 5"; for an album its year.
    QString Subtitle() const override;
    QString Image() const override { return Item() ? Picture(defaultImageAttributes) : QString(); }
};

/// A track in the list of its album.
class TrackDataSource : public Tavu::TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString index READ Index NOTIFY propertiesChanged)
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString artist READ Artist NOTIFY propertiesChanged)
    Q_PROPERTY(QString duration READ Duration NOTIFY propertiesChanged)
    Q_PROPERTY(bool hasMusicVideo READ HasMusicVideo NOTIFY propertiesChanged)

public:
    using TavuItemDataSource::TavuItemDataSource;

    QString Index() const { return Item()->Get("index"); }
    QString Title() const { return Item()->GetTitle(); }
    /// On a compilation it is not the artist of the album.
    QString Artist() const { return GetShowOrArtist(*Item()); }
    QString Duration() const;
    bool HasMusicVideo() const { return !Item()->Get("primaryExtraKey").isEmpty(); }
};

}  // namespace Tavu
