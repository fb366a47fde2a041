#pragma once

#include "SectionItemDataSource.h"

#include <App/Model/Items/LibraryViewType.h>
#include <Foundation/Pages/NavigationPage.h>

namespace Tavu {

/// One of the forms in which a section can be listed: "All movies", "Recently added".
struct ViewType {
    LibraryViewType viewType;
    TavuNet::MetadataType metadataType;  ///< of what is listed; `Unknown` for folders and photos
    SectionTile tile;
    const char* name;  ///< the end of the key of its title

    bool operator==(const ViewType& other) const {
        return viewType == other.viewType && metadataType == other.metadataType;
    }
    /// Small servers have only some of them, and this device has the same of its copies.
    bool IsOnSmallServers() const;
    /// "All, Movie", for the log.
    QString ToString() const;
};

/// Everything in which the pages of films, shows, music and photos differ.
struct SectionKind {
    TavuNet::TavuItemType libraryType;
    NavigationPage page;
    const char* name;                 ///< in the keys of its texts
    std::vector<ViewType> viewTypes;  ///< the first is the usual one

    /// Of a section; that of films for anything else, and for null.
    static const SectionKind& Of(const TavuNet::TavuItem* section);

    QString GetTitle(const ViewType& viewType) const;
    /// "38 movies"; empty while nobody has counted.
    QString GetSubtitle(const ViewType& viewType, std::optional<int> count) const;
    /// What belongs into such a section, for one that is empty.
    QString GetEmptyText() const;
};

}  // namespace Tavu
