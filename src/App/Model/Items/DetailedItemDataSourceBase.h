#pragma once

#include "ItemProgressDataSource.h"
#include "TavuItemDataSource.h"

#include <App/Pictures/TranscodedImageSource.h>

namespace Tavu {

/// A tile: what it says of its item, worked out when it is shown. Texts and pictures that the item lacks are empty, and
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

    /// An episode, a season and an album stand under the name of what they belong to.
    virtual QString Title() const;
    virtual QString Subtitle() const;
    /// Date, duration and source: "12 Mar 2015 • 01:42:10".
    QString ItemSubtitle() const;
    QString Content() const;
    QString OriginallyAvailableAt() const;
    QString SourceTitle() const;
    QString Genre() const;
    QString Recommender() const;

    // Pictures, by the names that `Picture.source` takes.
    virtual QString Image() const;
    QString Art() const;
    /// What a playlist shows, put together by the server.
    QString CompositeImage() const;
    /// The symbol that stands where the picture is missing. What is still to come has none.
    QString Glyph() const;

    /// Null for what is not played itself.
    ItemProgressDataSource* ItemProgress() const;
    /// The episodes left of a show or a season; 0 for everything else.
    int UnwatchedCount() const;
    /// A playlist that fills itself.
    bool IsSmart() const;

protected:
    /// The key of the first that the item has.
    QString Picture(ImageAttributes attributes) const;

private:
    QString Attribute(std::string_view name) const;

    mutable std::shared_ptr<ItemProgressDataSource> itemProgress_;  ///< null until somebody asks
};

}  // namespace Tavu
