#include "LibraryItems.h"

#include "FriendlyTexts.h"

#include <Foundation/Servers/LibrarySections.h>
#include <Foundation/Sync/SyncPaths.h>
#include <Foundation/Texts/DisplayTexts.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tools/ProtocolText.h>

namespace Tavu {

using namespace TavuNet;

namespace {

QString GetTitleOrUntitled(const TavuItem& section) {
    const QString title = section.GetTitle();
    return title.trimmed().isEmpty() ? QObject::tr("Untitled") : title;
}

/// The server that a copy was synced from; empty for anything else.
QString GetOriginalServerId(const TavuAddressableObject& object) {
    const QString address = object.GetAddress();
    const auto original = IsServerPath(address) ? ExtractOriginalPath(address) : std::nullopt;
    return original ? original->serverId : QString();
}

}  // namespace

QString ToLibrarySectionIconGlyph(TavuItemType type) {
    switch (type) {
        case TavuItemType::MovieSection: return "film";
        case TavuItemType::ShowSection: return "tv";
        case TavuItemType::MusicSection: return "music-note-beamed";
        case TavuItemType::PhotoSection: return "image";
        default: return {};
    }
}

QString ToLibrarySectionTitle(const TavuItem& section) {
    return ToLibrarySectionTitle(section, GetTitleOrUntitled(section));
}

QString ToLibrarySectionTitle(const TavuAddressableObject& object, const QString& title) {
    const QString serverId = GetOriginalServerId(object);
    const auto* library = serverId.isEmpty() ? nullptr : LibrarySections::Current();
    const auto sections = library ? library->Get() : nullptr;
    if (!sections || sections->Client()->DeviceId() != object.Client()->DeviceId()) return title;
    const bool isRepeated = std::ranges::any_of(sections->Children(), [&](const auto& section) {
        return GetTitleOrUntitled(*section) == title && GetOriginalServerId(*section) != serverId;
    });
    const auto server = isRepeated ? TavuServerManager::Current()->FindServer(serverId) : nullptr;
    return server ? QObject::tr("%1 (%2)").arg(title, server->name) : title;
}

QString ToIconGlyph(TavuItemType type) {
    using enum TavuItemType;
    switch (type) {
        case EpisodeItem:
        case ShowDirectory:
        case SeasonDirectory:
        case ShowSection: return "tv";
        case TrackItem:
        case ArtistDirectory:
        case AlbumDirectory:
        case MusicSection: return "music-note-beamed";
        case PhotoItem:
        case PhotoDirectory:
        case PhotoSection: return "image";
        case PlaylistDirectory: return "collection-play";
        case Channel:
        case PodcastDirectory: return "broadcast";
        case Directory: return "folder";
        case SearchDirectory: return "search";
        case UserItem:
        case Person: return "person";
        default: return "film";
    }
}

QString GetShowOrArtist(const TavuItem& item) {
    if (item.Type() == TavuItemType::TrackItem) return GetArtist(item);
    return item.Get(item.Type() == TavuItemType::AlbumDirectory ? "parentTitle" : "grandparentTitle");
}

QString GetAlbum(const TavuItem& item) {
    return item.Type() == TavuItemType::TrackItem ? item.Get("parentTitle") : QString();
}

QString ToEpisodeNumberString(const TavuItem& item) {
    const int episode = item.Get<int>("index");
    if (!item.IsEpisodeItem()) return {};
    if (episode <= 0) return ToFriendlyDate(item.OriginallyAvailable());
    const PropertyContainer& source = item.Has("parentIndex") ? item : item.containerProperties;
    const int season = source.Get<int>("parentIndex");
    return season > 0 ? QObject::tr("S%1 · E%2").arg(season).arg(episode) : QObject::tr("E%1").arg(episode);
}

QString GetTitleOrNumber(const TavuItem& item) {
    // `GetTitle` would give the title of the season, or the name of the artist.
    const bool isNameless = item.GetFirstOf({"title", "titleSort", "name"}).isEmpty();
    if (isNameless && item.Type() == TavuItemType::AlbumDirectory)
        return item.Has("album") ? item.Get("album") : QObject::tr("Album");
    const QString number = isNameless ? FormatEpisodeNumber(item) : QString();
    return number.isEmpty() ? item.GetTitle() : number;
}

QString FormatEpisodeNumber(const TavuItem& item) {
    const int number = item.Get<int>("index");
    if (!item.IsEpisodeItem()) return {};
    return number > 0 ? QObject::tr("Episode %1").arg(number) : ToFriendlyDate(item.OriginallyAvailable());
}

QString ToSortedValue(const TavuItem& item, const QString& sortKey) {
    if (sortKey == "originallyAvailableAt") return item.Get("year");
    if (sortKey == "addedAt" || sortKey == "lastViewedAt") {
        const auto time = item.Get<qint64>(sortKey.toStdString());
        return time > 0 ? ToRelativeFriendlyString(Time_tToUtcDateTime(time)) : QString();
    }
    if (sortKey == "mediaHeight")
        return item.Media().empty() ? QString() : item.Media().front()->GetVideoResolution().ToBroadcastString();
    if (sortKey == "duration")
        return item.Duration().count() > 0 ? ToFriendlyRuntimeString(item.Duration()) : QString();
    if (sortKey == "rating") {
        // Servers sort by the critics' rating where there is one. The user's own would seem to be in the wrong place.
        const auto critics = item.Get<std::optional<double>>("rating");
        const auto rating = critics ? critics : item.Rating();
        return rating ? QObject::tr("★ %1").arg(*rating / 2, 0, 'f', 1) : QString();
    }
    return {};
}

std::vector<TavuDirectory> GetPlayableDirectories(const TavuItem& item) {
    std::vector<TavuDirectory> playable;
    for (const TavuRelated& related : item.Related())
        std::ranges::copy_if(related.directories, std::back_inserter(playable),
                             [](const TavuDirectory& directory) { return !directory.IsBrowseable(); });
    return playable;
}

}  // namespace Tavu
