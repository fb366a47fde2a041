#include "SectionKind.h"

#include <Foundation/Texts/Resources.h>
#include <Net/Tools/EnumNames.h>

namespace Tavu {

using TavuNet::MetadataType, TavuNet::TavuItemType;

namespace {

using enum LibraryViewType;

const std::vector<SectionKind>& GetKinds() {
    static const std::vector<SectionKind> kinds{
        {.libraryType = TavuItemType::MovieSection,
         .page = NavigationPage::MovieSectionPage,
         .name = "Movie",
         .viewTypes = {{All, MetadataType::Movie, SectionTile::Video, "All_Movies"},
                       {RecentlyReleased, MetadataType::Movie, SectionTile::Video, "Recently_Released"},
                       {RecentlyAdded, MetadataType::Movie, SectionTile::Video, "Recently_Added"},
                       {RecentlyViewed, MetadataType::Movie, SectionTile::Video, "Recently_Viewed"},
                       {OnDeck, MetadataType::Movie, SectionTile::Video, "On_Deck"},
                       {Folder, MetadataType::Unknown, SectionTile::Video, "By_Folder"}}},
        {.libraryType = TavuItemType::ShowSection,
         .page = NavigationPage::ShowSectionPage,
         .name = "Show",
         .viewTypes = {{All, MetadataType::Show, SectionTile::Show, "All_Shows"},
                       {RecentlyReleased, MetadataType::Episode, SectionTile::Episode, "Recently_Aired"},
                       {RecentlyAdded, MetadataType::Episode, SectionTile::Episode, "Recently_Added"},
                       {RecentlyViewed, MetadataType::Episode, SectionTile::Episode, "Recently_Viewed_Episodes"},
                       {RecentlyViewed, MetadataType::Show, SectionTile::Show, "Recently_Viewed_Shows"},
                       {OnDeck, MetadataType::Episode, SectionTile::Episode, "On_Deck"},
                       {Folder, MetadataType::Unknown, SectionTile::Video, "By_Folder"}}},
        {.libraryType = TavuItemType::MusicSection,
         .page = NavigationPage::MusicSectionPage,
         .name = "Music",
         .viewTypes = {{All, MetadataType::Artist, SectionTile::Music, "Artist"},
                       {All, MetadataType::Album, SectionTile::Music, "Album"},
                       {All, MetadataType::Track, SectionTile::Music, "Track"},
                       {RecentlyAdded, MetadataType::Artist, SectionTile::Music, "Recently_Added_Artists"},
                       {RecentlyAdded, MetadataType::Album, SectionTile::Music, "Recently_Added_Albums"},
                       {Folder, MetadataType::Unknown, SectionTile::Music, "By_Folder"}}},
        {.libraryType = TavuItemType::PhotoSection,
         .page = NavigationPage::PhotoSectionPage,
         .name = "Photo",
         .viewTypes = {{All, MetadataType::Unknown, SectionTile::Photo, "All_Photos"}}}};
    return kinds;
}

}  // namespace

bool ViewType::IsOnSecondaryServers() const {
    switch (viewType) {
        case RecentlyViewed:
        case Folder: return false;
        case All: return metadataType != MetadataType::Track;
        default: return true;
    }
}

bool ViewType::DependsOnPlayback() const { return viewType == RecentlyViewed || viewType == OnDeck; }

QString ViewType::ToString() const {
    return QString::fromLatin1(TavuNet::EnumName(viewType)) + '/' +
           QString::fromLatin1(TavuNet::EnumName(metadataType));
}

const SectionKind& SectionKind::Of(const TavuNet::TavuItem* section) {
    const auto& kinds = GetKinds();
    const auto type = section ? section->Type() : TavuItemType::None;
    const auto found = std::ranges::find(kinds, type, &SectionKind::libraryType);
    return found == kinds.end() ? kinds.front() : *found;
}

QString SectionKind::GetTitle(const ViewType& viewType) const {
    return Resources::GetString(QString("%1SectionPageDataSource_ViewTypeTitle_%2").arg(name, viewType.name));
}

QString SectionKind::GetSubtitle(const ViewType& viewType, std::optional<int> count) const {
    if (!count) return {};
    QString type = QString::fromLatin1(TavuNet::EnumName(viewType.metadataType));
    if (viewType.metadataType == MetadataType::Unknown) type = viewType.viewType == Folder ? "Folder" : "Photo";
    const QString key = "ViewTypeDataSource_ItemType_" + type + (*count == 1 ? "_One" : "_Many");
    return QStringLiteral("%1 %2").arg(*count).arg(Resources::GetString(key));
}

QString SectionKind::GetEmptyText() const {
    return Resources::GetString(QString("%1SectionPageDataSource_Empty").arg(name));
}

}  // namespace Tavu
