#pragma once

#include <App/Model/Items/DetailedItemDataSourceBase.h>

namespace Tavu {

/// What the tiles of a section's list stand for.
enum class SectionTile {
    Video,    ///< under its own name: a film, a clip, whatever is in a folder
    Show,     ///< with its year
    Episode,  ///< under the name and the poster of its show
    Music,    ///< an artist, an album, a track
    Photo     ///< also an album of photos
};

/// A tile in the list of a section. What the list is sorted by stands in its second line.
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
    const QString sortKey_;  ///< empty without one
};

}  // namespace Tavu
