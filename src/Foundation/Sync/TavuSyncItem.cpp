#include "TavuSyncItem.h"

#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/Paths.h>
#include <Net/Http/QueryString.h>
#include <Net/Storage/Saved.h>
#include <Net/Tools/LenientNumber.h>
#include <Net/Tracing/Invariant.h>

#include <QCoreApplication>

namespace Tavu {

using namespace TavuNet;

namespace {

constexpr std::string_view addressMark = "://";

/// Leaves `value` as it is when the attribute is missing or no number.
template <class Integer>
void Read(const PropertyContainer& element, std::string_view name, std::optional<Integer>& value) {
    if (const auto number = ParseLenient<Integer>(element.Find(name).value_or(""))) value = number;
}

template <class Enum>
std::optional<Enum> ReadEnum(const PropertyContainer& element, std::string_view name) {
    return ParseEnum<Enum>(element.Find(name).value_or(""));
}

void ReadStatus(const PropertyContainer& element, TavuSyncItem& item) {
    item.failure = element.Get("failure");
    item.failureCode = element.Get("failureCode");
    if (const auto state = ReadEnum<TavuSyncItemState>(element, "state")) item.state = state;
    Read(element, "itemsCount", item.itemsCount);
    Read(element, "itemsCompleteCount", item.itemsCompleteCount);
    Read(element, "itemsSuccessfulCount", item.itemsSuccessfulCount);
    Read(element, "itemsReadyCount", item.itemsReadyCount);
    Read(element, "itemsDownloadedCount", item.itemsDownloadedCount);
    Read(element, "totalSize", item.totalSize);
}

void ReadPolicy(const PropertyContainer& element, TavuSyncItem& item) {
    item.scope = ReadEnum<TavuSyncItemScope>(element, "scope").value_or(item.scope);
    const std::string_view value = element.Find("value").value_or("");
    if (item.scope == TavuSyncItemScope::Count) {
        item.countLimit = ParseLenient<int>(value);
    } else if (item.scope == TavuSyncItemScope::Duration) {
        if (const auto seconds = ParseLenient<int>(value)) item.durationLimit = std::chrono::seconds(*seconds);
    }
    item.unwatched = FromTavuBoolean(element.Find("unwatched").value_or(""));
}

/// None without an identifier.
std::optional<TavuSyncItem> ReadItem(const std::shared_ptr<const Document>& document, Document::Element element) try {
    const PropertyContainer own(document, element);
    const auto id = ParseLenient<qint64>(own.Find("id").value_or(""));
    if (!id) return std::nullopt;
    TavuSyncItem item;
    item.id = *id;
    Read(own, "version", item.version);
    item.rootTitle = own.Get("rootTitle");
    item.title = own.Get("title");
    item.metadataType =
        ReadEnum<TavuSyncItemMetadataType>(own, "metadataType").value_or(TavuSyncItemMetadataType::Unknown);
    for (const auto child : document->Children(element)) {
        const PropertyContainer part(document, child);
        const std::string_view name = document->Name(child);
        if (name == "Server") item.serverId = part.Get("machineIdentifier");
        else if (name == "Status") ReadStatus(part, item);
        else if (name == "MediaSettings") item.settings = MediaSettings::FromXml(part).value_or(MediaSettings());
        else if (name == "Policy") ReadPolicy(part, item);
        else if (name == "Location") item.location = TavuSyncLocation::FromUri(part.Get("uri"));
    }
    return item;
} catch (const std::out_of_range& failure) {
    throw XmlException(failure.what());
}

std::shared_ptr<const Document> ReadDocument(const QByteArray& text, std::string_view root) {
    auto document = Document::Read(text);
    if (document->Name(Document::Root) != root) throw XmlException(fmt::format("This is no {0}", root));
    return document;
}

QString ToUnit(TavuSyncItemMetadataType type, bool isOne) {
    const auto choose = [isOne](const char* one, const char* many) {
        return QCoreApplication::translate("TavuSyncItem", isOne ? one : many);
    };
    switch (type) {
        case TavuSyncItemMetadataType::Photo: return choose("photo", "photos");
        case TavuSyncItemMetadataType::Track: return choose("track", "tracks");
        case TavuSyncItemMetadataType::Clip: return choose("clip", "clips");
        case TavuSyncItemMetadataType::Episode: return choose("episode", "episodes");
        case TavuSyncItemMetadataType::Movie: return choose("movie", "movies");
        case TavuSyncItemMetadataType::Unknown: break;
    }
    return choose("item", "items");
}

}  // namespace

// Locations.

std::optional<TavuSyncLocation> TavuSyncLocation::FromUri(const QString& uri) {
    const qsizetype mark = uri.indexOf(QLatin1StringView(addressMark));
    if (mark <= 0) return std::nullopt;
    TavuSyncLocation location;
    location.uri = uri;
    const QStringList pieces = StripQueryString(uri).mid(mark + qsizetype(addressMark.size())).split('/');
    if (pieces.size() != 3) return location;
    location.type = pieces[1] == "directory" ? SyncLocationType::Directory : SyncLocationType::Item;
    location.path = UnescapeDataString(pieces[2]);
    location.source = uri.left(mark) == "library" ? SyncLocationSource::Library : SyncLocationSource::Channel;
    return location;
}

QString TavuSyncLocation::Host() const {
    return uri.mid(uri.indexOf(QLatin1StringView(addressMark)) + qsizetype(addressMark.size())).section('/', 0, 0);
}

bool TavuSyncLocation::IsLibrarySection() const {
    return source == SyncLocationSource::Library && path.contains("/library/section");
}

void TavuSyncLocation::Members(Saved& saved) {
    saved("Path", path);
    saved("Source", source);
    saved("Type", type);
    saved("Uri", uri);
}

// Limits.

SyncItemLimit SyncItemLimit::FromSyncItem(const TavuSyncItem& item) {
    using namespace std::chrono;
    if (item.countLimit) return {SyncItemLimitType::ByNumberOfItems, *item.countLimit};
    if (!item.durationLimit) return {SyncItemLimitType::ByNumberOfItems, GetDefaultSyncLimit(item.metadataType)};
    const auto time = duration_cast<minutes>(*item.durationLimit);
    if (time % hours(1) != minutes(0)) return {SyncItemLimitType::ByDurationMinutes, int(time.count())};
    return {SyncItemLimitType::ByDurationHours, int(duration_cast<hours>(time).count())};
}

int GetDefaultSyncLimit(TavuSyncItemMetadataType type) {
    switch (type) {
        case TavuSyncItemMetadataType::Photo: return 100;
        case TavuSyncItemMetadataType::Track: return 50;
        case TavuSyncItemMetadataType::Clip: return 25;
        case TavuSyncItemMetadataType::Episode:
        case TavuSyncItemMetadataType::Movie: return 5;
        case TavuSyncItemMetadataType::Unknown: break;
    }
    Invariant::Assert(false, "a kind of media that can be taken along");
    return 10;
}

TavuSyncItemMetadataType ToTavuSyncItemMetadataType(TavuItemType type) {
    switch (type) {
        case TavuItemType::MovieItem:
        case TavuItemType::MovieDirectory:
        case TavuItemType::MovieSection: return TavuSyncItemMetadataType::Movie;
        case TavuItemType::EpisodeItem:
        case TavuItemType::ShowDirectory:
        case TavuItemType::SeasonDirectory:
        case TavuItemType::ShowSection: return TavuSyncItemMetadataType::Episode;
        case TavuItemType::ClipItem: return TavuSyncItemMetadataType::Clip;
        case TavuItemType::TrackItem:
        case TavuItemType::ArtistDirectory:
        case TavuItemType::AlbumDirectory:
        case TavuItemType::MusicSection: return TavuSyncItemMetadataType::Track;
        case TavuItemType::PhotoItem:
        case TavuItemType::PhotoDirectory:
        case TavuItemType::PhotoSection: return TavuSyncItemMetadataType::Photo;
        default: return TavuSyncItemMetadataType::Unknown;
    }
}

// Sync items.

TavuSyncItem TavuSyncItem::FromXml(const QByteArray& text) {
    const auto document = ReadDocument(text, "SyncItem");
    if (const auto item = ReadItem(document, Document::Root)) return *item;
    throw XmlException("A sync item has no identifier");
}

std::optional<int> TavuSyncItem::ItemsFailedOnServerCount() const {
    if (!itemsCompleteCount || !itemsSuccessfulCount) return std::nullopt;
    return *itemsCompleteCount - *itemsSuccessfulCount;
}

bool TavuSyncItem::TakeStatus(const TavuSyncItem& newer) {
    const auto status = [](auto& item) {
        return std::tie(item.state, item.failure, item.failureCode, item.itemsCount, item.itemsCompleteCount,
                        item.itemsSuccessfulCount, item.itemsReadyCount, item.itemsDownloadedCount, item.totalSize);
    };
    if (status(*this) == status(newer)) return false;
    status(*this) = status(newer);
    return true;
}

QString TavuSyncItem::ToDescription() const {
    QString text = rootTitle.isEmpty() ? QString() : rootTitle + ' ';
    Invariant::Assert(!serverId.isEmpty(), "a server that has the content");
    if (const auto server = TavuServerManager::Published()->FindServer(serverId)) text += '(' + server->name + ')';
    if (!location || location->type != SyncLocationType::Directory || !itemsCount) return text;
    return text + QStringLiteral(" - %1 %2").arg(*itemsCount).arg(ToUnit(metadataType, itemsCount == 1));
}

void TavuSyncItem::SetLimit(const std::optional<SyncItemLimit>& limit) {
    countLimit.reset();
    durationLimit.reset();
    scope = TavuSyncItemScope::All;
    if (!limit) return;
    scope = TavuSyncItemScope::Duration;
    switch (limit->type) {
        case SyncItemLimitType::ByDurationMinutes: durationLimit = std::chrono::minutes(limit->count); break;
        case SyncItemLimitType::ByDurationHours: durationLimit = std::chrono::hours(limit->count); break;
        case SyncItemLimitType::ByNumberOfItems: scope = TavuSyncItemScope::Count; countLimit = limit->count;
    }
}

QString TavuSyncItem::ToQueryString() const {
    QueryStringBuilder query;
    const auto set = [&query](const char* name, const QString& value) {
        query.Set(QStringLiteral("SyncItem") + QLatin1StringView(name), value);
    };
    const auto setNumber = [&](const char* name, const auto& number) {
        if (number) set(name, QString::number(*number));
    };
    const auto setName = [&](const char* name, auto value) {
        const std::string_view text = EnumName(value);
        set(name, QString::fromLatin1(text.data(), qsizetype(text.size())).toLower());
    };
    const auto setSize = [&](const char* name, const MediaResolution& size) {
        if (size.HasValue()) set(name, size.ToString());
    };
    if (!serverId.isNull()) set("[machineIdentifier]", serverId);
    set("[title]", title);
    set("[rootTitle]", rootTitle);
    if (metadataType != TavuSyncItemMetadataType::Unknown) setName("[metadataType]", metadataType);
    set("[Policy][unwatched]", ToTavuBoolean(unwatched));
    setName("[Policy][scope]", scope);
    if (countLimit) setNumber("[Policy][value]", countLimit);
    else if (durationLimit)
        set("[Policy][value]", QString::number(std::chrono::round<std::chrono::seconds>(*durationLimit).count()));
    setNumber("[version]", version);
    set("[Location][uri]", location ? location->uri : QString());
    setNumber("[MediaSettings][videoQuality]", settings.videoQuality);
    setNumber("[MediaSettings][photoQuality]", settings.photoQuality);
    setNumber("[MediaSettings][musicBitrate]", settings.musicBitrate);
    setNumber("[MediaSettings][maxVideoBitrate]", settings.maxVideoBitrate);
    setNumber("[MediaSettings][audioBoost]", settings.audioBoost);
    setNumber("[MediaSettings][subtitleSize]", settings.subtitleSize);
    setSize("[MediaSettings][videoResolution]", settings.videoResolution);
    setSize("[MediaSettings][photoResolution]", settings.photoResolution);
    return query.ToString();
}

void TavuSyncItem::Members(Saved& saved) {
    saved("CountLimit", countLimit);
    saved("DurationLimit", durationLimit);
    saved("Failure", failure);
    saved("FailureCode", failureCode);
    saved("Id", id);
    saved("ItemsCompleteCount", itemsCompleteCount);
    saved("ItemsCount", itemsCount);
    saved("ItemsDownloadedCount", itemsDownloadedCount);
    saved("ItemsReadyCount", itemsReadyCount);
    saved("ItemsSuccessfulCount", itemsSuccessfulCount);
    saved("Location", location);
    saved("MetadataType", metadataType);
    saved("RootTitle", rootTitle);
    saved("Scope", scope);
    saved("ServerId", serverId);
    saved("Settings", settings);
    saved("State", state);
    saved("Title", title);
    saved("TotalSize", totalSize);
    saved("Unwatched", unwatched);
    saved("Version", version);
}

// The sync list.

TavuSyncList TavuSyncList::FromXml(const QByteArray& text) {
    const auto document = ReadDocument(text, "SyncList");
    TavuSyncList list;
    for (const auto part : document->Children(Document::Root)) {
        if (document->Name(part) != "SyncItems") continue;
        for (const auto element : document->Children(part))
            if (auto item = document->Name(element) == "SyncItem" ? ReadItem(document, element) : std::nullopt)
                list.syncItems.append(*std::move(item));
    }
    return list;
}

bool TavuSyncList::ItemsReady() const { return std::ranges::any_of(syncItems, &TavuSyncItem::HasReadyItems); }

void TavuSyncList::Members(Saved& saved) {
    saved("OwnerId", ownerId);
    saved("OwnerName", ownerName);
    saved("SyncItems", syncItems);
}

}  // namespace Tavu
