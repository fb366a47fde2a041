#pragma once

#include <App/Model/Items/DetailedItemDataSourceBase.h>

namespace Tavu {

/// The kind of item that the tiles of a section's list show.
enum class SectionTile {
    Video,    ///< a film, a clip, or anything in a folder, with its own title
    Show,     ///< a show, with its year
    Episode,  ///< an episode, with title and poster of its show
    Music,    ///< an artist, an album or a track
    Photo     ///< a photo or an album of photos
};

/// A tile in the list of a section. Its second line shows the value by which the list is sorted.
class SectionItemDataSource : public DetailedItemDataSourceBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")

public:
    SectionItemDataSource(std::shared_ptr<TavuNet::TavuItem> item, SectionTile tile, QString sortKey)
        : DetailedItemDataSourceBase(std::move(item)), tile_(tile), sortKey_(std::move(sortKey)) {}

    QString Title() const override;
    QString Subtitle() const override;
    QString Image() const override;

private:
    const SectionTile tile_;
    const QString sortKey_;  ///< of the chosen sort field; empty without one
};

}  // namespace Tavu
