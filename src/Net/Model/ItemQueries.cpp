#include "ItemQueries.h"

#include <Net/Devices/TavuServer.h>
#include <Net/Http/Paths.h>
#include <Net/Http/TavuClient.h>
#include <Net/Tracing/Invariant.h>

namespace TavuNet {

namespace {

constexpr char homeVideoAgent[] = "com.tavuapp.agents.none";

/// Older servers do not store how far a track was played, and send an outdated position.
bool KeepsAudioOffsets(const TavuClient& client) {
    return client.IsSelf() ||
           (client.Server() && client.Server()->IsVersionOrGreater(ServerKnowledge::AudioOffsetVersion));
}

}  // namespace

bool IsHomeVideo(const TavuItem& item) {
    return item.Type() == TavuItemType::MovieItem &&
           item.Get("guid").startsWith(homeVideoAgent + QStringLiteral("://"));
}

bool IsHomeVideoSection(const TavuItem& item) {
    return item.Type() == TavuItemType::MovieSection && item.Find("agent") == homeVideoAgent;
}

QString ToMetricsType(const TavuItem& item) {
    return IsHomeVideo(item) || IsHomeVideoSection(item) ? "homeVideo" : ToMetricsType(item.Type());
}

QString ToPostPlayMetricsType(const TavuItem& item, PlayedFrom from) {
    if (from == PlayedFrom::Playlist) return "playlist";
    switch (item.Type()) {
        case TavuItemType::EpisodeItem: return "show";
        case TavuItemType::TrackItem:
        case TavuItemType::AlbumDirectory: return "artist";
        default: return ToMetricsType(item.Type());
    }
}

std::optional<MediaType> ToLeafMediaType(const TavuItem& item) {
    if (item.Type() != TavuItemType::Hub) return ToMediaType(ToLeafType(item.Type()));
    return item.HubItems().empty() ? std::nullopt : ToLeafMediaType(*item.HubItems().front().item);
}

QString BuildMediaFlagAddress(const TavuItem& item, std::string_view flag, const QString& value) {
    const QString prefix = item.containerProperties.Get("mediaTagPrefix");
    if (prefix.isEmpty() || value.isEmpty()) return {};
    const QString name = QString::fromLatin1(flag.data(), qsizetype(flag.size()));
    const QString address = CombinePaths(CombinePaths(prefix, name), EscapeDataString(value));
    const QString version = item.containerProperties.Get("mediaTagVersion");
    return version.isEmpty() ? address : ToFullUrl(address, {{"t", version}});
}

std::string_view FindPicture(const TavuItem& item, std::initializer_list<std::string_view> attributes) {
    const auto has = [&](std::string_view name) { return !item.Get(name).isEmpty(); };
    const bool isMusic = item.Type() == TavuItemType::TrackItem || item.Type() == TavuItemType::AlbumDirectory;
    for (const std::string_view name : attributes) {
        if (has(name)) return name;
        if (!isMusic || name != "thumb") continue;
        for (const std::string_view ancestor : {"parentThumb", "grandparentThumb"})
            if (has(ancestor)) return ancestor;
    }
    return {};
}

std::optional<std::chrono::milliseconds> GetActualViewOffset(const TavuItem& item) {
    if (!item.Has("viewOffset")) return std::nullopt;
    if (item.IsMusicItem() && !(item.Client() && KeepsAudioOffsets(*item.Client()))) return std::nullopt;
    return item.ViewOffset();
}

ItemWatchedStatus GetItemWatchedStatus(const TavuItem& item) {
    if (GetActualViewOffset(item).value_or(std::chrono::milliseconds()).count() > 0)
        return ItemWatchedStatus::PartiallyWatched;
    return item.ViewCount() >= 1 ? ItemWatchedStatus::Watched : ItemWatchedStatus::Unwatched;
}

int GetMediaIndex(const TavuMedia& media) {
    if (const auto item = media.Parent()) {
        const auto found = std::ranges::find(item->Media(), &media, &std::shared_ptr<TavuMedia>::get);
        if (found != item->Media().end()) return static_cast<int>(found - item->Media().begin());
    }
    Invariant::Assert(false, "The medium is in its item");
    return -1;
}

MediaResolution GetResolution(const TavuMedia& media, const TavuPart& part, const TavuStream* stream) {
    if (const auto size = stream ? stream->GetResolution() : MediaResolution(); size.HasValue()) return size;
    const auto size = MediaResolution::FromWidthAndHeight(part);
    return size.HasValue() ? size : MediaResolution::FromWidthAndHeight(media);
}

}  // namespace TavuNet
