#pragma once

#include "SectionItemDataSource.h"

#include <App/Model/Items/LibraryViewType.h>
#include <Foundation/Pages/NavigationPage.h>

namespace Tavu {

/// One of the lists that the user can choose for a section: "All movies", "Recently added".
struct ViewType {
    LibraryViewType viewType;
    TavuNet::MetadataType metadataType;  ///< of the listed items; `Unknown` for folders and photos
    SectionTile tile;
    const char* name;  ///< the last part of the resource key of its title

    bool operator==(const ViewType& other) const {
        return viewType == other.viewType && metadataType == other.metadataType;
    }
    /// Whether secondary servers have this list. The copies on this device have the same lists.
    bool IsOnSecondaryServers() const;
    /// Whether playing an item changes which items are in this list, or their order.
    bool DependsOnPlayback() const;
    /// "All/Movie", for the log.
    QString ToString() const;
};

/// Everything in which the section pages of films, shows, music and photos differ.
struct SectionKind {
    TavuNet::TavuItemType libraryType;
    NavigationPage page;
    const char* name;                 ///< part of the resource keys of its texts
    std::vector<ViewType> viewTypes;  ///< the first is the default

    /// The kind of a section; that of films for null and for items that are no section.
    static const SectionKind& Of(const TavuNet::TavuItem* section);

    QString GetTitle(const ViewType& viewType) const;
    /// "38 movies"; empty without a count.
    QString GetSubtitle(const ViewType& viewType, std::optional<int> count) const;
    /// Tells the user what to put into such a section. Shown when it is empty.
    QString GetEmptyText() const;
};

}  // namespace Tavu
