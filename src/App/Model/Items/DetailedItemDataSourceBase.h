#pragma once

#include "ItemProgressDataSource.h"
#include "TavuItemDataSource.h"

#include <App/Pictures/TranscodedImageSource.h>

namespace Tavu {

/// The data of a tile, computed from its item when it is shown. Texts and pictures that the item lacks are empty, and
/// so is everything without an item. Main thread only.
class DetailedItemDataSourceBase : public TavuItemDataSource {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString itemSubtitle READ ItemSubtitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString content READ Content NOTIFY propertiesChanged)
    Q_PROPERTY(QString originallyAvailableAt READ OriginallyAvailableAt NOTIFY propertiesChanged)
    Q_PROPERTY(QString genre READ Genre NOTIFY propertiesChanged)
    Q_PROPERTY(QString recommender READ Recommender NOTIFY propertiesChanged)
    Q_PROPERTY(QString image READ Image NOTIFY propertiesChanged)
    Q_PROPERTY(QString art READ Art NOTIFY propertiesChanged)
    Q_PROPERTY(QString compositeImage READ CompositeImage NOTIFY propertiesChanged)
    Q_PROPERTY(Tavu::ItemProgressDataSource* itemProgress READ ItemProgress NOTIFY propertiesChanged)
    Q_PROPERTY(int unwatchedCount READ UnwatchedCount NOTIFY propertiesChanged)
    Q_PROPERTY(QString glyph READ Glyph NOTIFY propertiesChanged)
    Q_PROPERTY(bool isSmart READ IsSmart NOTIFY propertiesChanged)

public:
    using TavuItemDataSource::TavuItemDataSource;

    void OnPropertiesChanged() override;

    /// For an episode, a season or an album this is the title of its show or artist.
    virtual QString Title() const;
    virtual QString Subtitle() const;
    /// Date, duration and source: "12 Mar 2015 • 01:42:10".
    QString ItemSubtitle() const;
    QString Content() const;
    QString OriginallyAvailableAt() const;
    QString SourceTitle() const;
    QString Genre() const;
    QString Recommender() const;

    // Pictures, as keys for `Picture.source`.
    virtual QString Image() const;
    QString Art() const;
    /// The picture of a playlist, which the server puts together from its items.
    QString CompositeImage() const;
    /// The symbol that stands where the picture is missing. Empty for a placeholder without an item.
    virtual QString Glyph() const;

    /// Null for an item that is not played itself, such as a show.
    ItemProgressDataSource* ItemProgress() const;
    /// The number of unwatched episodes of a show or a season; 0 for everything else.
    int UnwatchedCount() const;
    /// Whether this is a playlist that fills itself.
    bool IsSmart() const;

protected:
    /// The key of the first of these pictures that the item has.
    QString Picture(ImageAttributes attributes) const;

private:
    QString Attribute(std::string_view name) const;

    mutable std::shared_ptr<ItemProgressDataSource> itemProgress_;  ///< null until somebody asks
};

}  // namespace Tavu
