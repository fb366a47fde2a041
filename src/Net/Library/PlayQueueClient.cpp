#include "PlayQueueClient.h"

#include "ExpectSuccess.h"
#include "LeafItemResolver.h"

#include <Net/Http/Paths.h>
#include <Net/Http/TavuHttpException.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Services/Resources.h>
#include <Net/Tools/InnerExceptions.h>

namespace TavuNet {

namespace {

using Container = TavuClient::Container;

/// The "type" of a play queue in the protocol of servers. It is empty for photos.
QString GetTypeString(std::optional<MediaType> mediaType) {
    if (mediaType == MediaType::Video) return "video";
    return mediaType == MediaType::Music ? "audio" : "";
}

/// "episode.unwatched"
QString GetScopedAttribute(MetadataType type, const QString& name) {
    if (type == MetadataType::Unknown) return name;
    return QString::fromLatin1(EnumName(type)).toLower() + '.' + name;
}

QString GetDefaultSortString(MetadataType type) {
    switch (type) {
        case MetadataType::Show: return "show.titleSort,season.index,episode.index";
        case MetadataType::Season: return "season.index,episode.index";
        case MetadataType::Artist: return "artist.titleSort,album.index,track.index";
        case MetadataType::Album: return "album.index,track.index";
        case MetadataType::Episode:
        case MetadataType::Track: return "index";
        default: return "titleSort";
    }
}

/// Albums may have no number, so their titles keep their tracks together. `parentIndex` of a track is the number of its
/// disc.
QString WithDiscs(QString sort) {
    return sort.replace("album.index,track.index", "album.index,album.titleSort,track.parentIndex,track.index");
}

/// For music, asks the server to include related content: lyrics, videos.
void SetRelated(QueryStringBuilder& query, std::optional<MediaType> mediaType) {
    if (mediaType == MediaType::Music) query.Set("includeRelated", "1");
}

/// Has a server make a queue. While this computer slept, the server may have closed the connections to it, which only a
/// request on them shows. Then this one is sent again: two queues do no harm. The network layer repeats a GET until it
/// finds a connection that works, and sends the next request on the same one.
Async::Task<Container> MakeQueueAsync(TavuClient::Pointer client, QString address, std::stop_token token) {
    try {
        co_return co_await client->PostContainerAsync(address, {}, token);
    } catch (const TavuException&) {
        const auto isClosed = [](const auto& error) { return error.code == QNetworkReply::RemoteHostClosedError; };
        if (!IsOrComesOf<HttpRequestException>(std::current_exception(), isClosed)) throw;
    }
    co_await client->GetAsync("/", token);
    co_return co_await client->PostContainerAsync(address, {}, token);
}

/// A server that does not know a field of the better order gets the address with the usual one.
Async::Task<Container> MakeSortedQueueAsync(TavuClient::Pointer client, QString better, QString usual,
                                            std::stop_token token) {
    try {
        co_return co_await MakeQueueAsync(client, better, token);
    } catch (const TavuHttpException&) {
        if (better == usual) throw;
    }
    co_return co_await MakeQueueAsync(client, usual, token);
}

/// Sets the address of the queue itself, which may differ from the requested one, as the base for its items' addresses.
Async::Task<Container> WithQueueAddress(Async::Task<Container> answer) {
    const auto queue = co_await answer;
    queue->address = "/playQueues/" + queue->Get("playQueueID");
    for (const auto& item : queue->Children()) item->containerAddress = queue->address;
    co_return queue;
}

Async::Task<Container> ExplainLongAddress(Async::Task<Container> answer) {
    try {
        co_return co_await answer;
    } catch (const TavuHttpException& failure) {
        constexpr int contentTooLarge = 413, uriTooLong = 414, headersTooLarge = 431;
        if (failure.statusCode != contentTooLarge && failure.statusCode != uriTooLong &&
            failure.statusCode != headersTooLarge)
            throw;
        throw TavuException(Resources::GetString("TooManyItemsForPlayQueue"));
    }
}

Async::Task<> IgnoreAnswer(Async::Task<Container> answer) { co_await answer; }

QString MoveAddress(const QString& entry, std::optional<int> afterItemId) {
    return entry + "/move" + (afterItemId ? QStringLiteral("?after=%1").arg(*afterItemId) : QString());
}

/// Escapes a text as in HTML forms, where a space becomes "+".
QString EscapeForm(const QString& text) { return EscapeDataString(text).replace("%20", "+"); }

}  // namespace

bool MeetsRequirementsForPlayQueues(const TavuServer& server) {
    return !server.IsSecondary() && server.IsVersionOrGreater(ServerKnowledge::PlayQueuesVersion);
}

QString PlayQueueClient::GetLibraryUri(const LibraryContent& content) {
    QString address = content.address;
    if (content.isUnwatched) {
        auto query = ParseQueryString(address);
        query.Set(GetScopedAttribute(content.leafType, "unwatched"), "1");
        query.Set("type", QString::number(static_cast<int>(content.leafType)));
        address = StripQueryString(address) + query.ToString();
    }
    return "library://" + content.librarySectionUuid + "/directory/" + EscapeDataString(address);
}

Async::Task<Container> PlayQueueClient::CreatePlayQueueAsync(const NewPlayQueue& queue, std::stop_token token) const {
    QueryStringBuilder query{{"type", GetTypeString(queue.mediaType)},
                             {"shuffle", ToTavuBoolean(queue.order.isShuffled)},
                             {"continuous", ToTavuBoolean(queue.order.isContinuous)}};
    if (queue.content.leafType != MetadataType::Unknown) query.Set("uri", GetLibraryUri(queue.content));
    SetRelated(query, queue.mediaType);
    if (!queue.playlistId.isNull()) query.Set("playlistID", queue.playlistId);
    if (queue.extrasPrefixCount) query.Set("extrasPrefixCount", QString::number(queue.extrasPrefixCount));
    else if (!queue.firstItemKey.isEmpty()) query.Set("key", queue.firstItemKey);
    return WithQueueAddress(MakeQueueAsync(client_, "/playQueues" + query.ToString(), token));
}

Async::Task<Container> PlayQueueClient::CreatePlayQueueFromLibrarySubsetAsync(MediaType mediaType, Order order,
                                                                              const LibrarySubset& subset,
                                                                              std::stop_token token) const {
    QStringList ids;
    for (const int id : subset.metadataIds) ids << QString::number(id);
    const auto address = [&](const QString& sort) {
        const QueryStringBuilder listing{{"sourceType", QString::number(static_cast<int>(subset.sourceType))},
                                         {GetScopedAttribute(subset.itemType, "id"), ids.join(',')},
                                         {"sort", sort}};
        const LibraryContent content{
            .librarySectionUuid = subset.librarySectionUuid,
            .address = QStringLiteral("/library/sections/%1/all").arg(subset.librarySectionId) + listing.ToString(),
            .leafType = subset.leafType,
            .isUnwatched = subset.isUnwatched};
        QueryStringBuilder query{{"uri", GetLibraryUri(content)},
                                 {"type", GetTypeString(mediaType)},
                                 {"shuffle", ToTavuBoolean(order.isShuffled)},
                                 {"continuous", ToTavuBoolean(order.isContinuous)}};
        SetRelated(query, mediaType);
        return "/playQueues" + query.ToString();
    };
    const QString sort = GetDefaultSortString(subset.sourceType);
    return WithQueueAddress(
        ExplainLongAddress(MakeSortedQueueAsync(client_, address(WithDiscs(sort)), address(sort), token)));
}

Async::Task<Container> PlayQueueClient::CreatePlayQueueFromSyncedItemsAsync(Container items, std::stop_token token) {
    const auto queue = co_await LeafItemResolver::ResolveAsync(items, token);
    queue->address = items->address;
    co_return queue;
}

Async::Task<Container> PlayQueueClient::GetPlayQueueAsync(int playQueueId, std::optional<int> centeredPlayQueueItemId,
                                                          Related related, std::stop_token token) const {
    QueryStringBuilder query;
    if (centeredPlayQueueItemId)
        query = {{"center", QString::number(*centeredPlayQueueItemId)},
                 {"includeRelated", ToTavuBoolean(related == Related::Include)}};
    const QString path = QStringLiteral("/playQueues/%1").arg(playQueueId) + query.ToString();
    return WithQueueAddress(client_->GetContainerAsync(path, token));
}

Async::Task<Container> PlayQueueClient::AddToPlayQueueAsync(int playQueueId, std::optional<MediaType> mediaType,
                                                            const LibraryContent& content, Place place,
                                                            std::stop_token token) const {
    QueryStringBuilder query{{"uri", GetLibraryUri(content)},
                             {"type", GetTypeString(mediaType)},
                             {"next", ToTavuBoolean(place == Place::Next)}};
    SetRelated(query, mediaType);
    const QString path = QStringLiteral("/playQueues/%1").arg(playQueueId) + query.ToString();
    return WithQueueAddress(client_->PutAndGetContainerAsync(path, token));
}

Async::Task<Container> PlayQueueClient::ShufflePlayQueueAsync(int playQueueId, bool shuffle, MediaType mediaType,
                                                              std::stop_token token) const {
    QueryStringBuilder query;
    SetRelated(query, mediaType);
    const QString path =
        QStringLiteral("/playQueues/%1/%2").arg(playQueueId).arg(shuffle ? "shuffle" : "unshuffle") + query.ToString();
    return WithQueueAddress(client_->PutAndGetContainerAsync(path, token));
}

Async::Task<Container> PlayQueueClient::MovePlayQueueItemAsync(int playQueueId, int playQueueItemId,
                                                               std::optional<int> afterItemId,
                                                               std::stop_token token) const {
    const QString entry = QStringLiteral("/playQueues/%1/items/%2").arg(playQueueId).arg(playQueueItemId);
    return WithQueueAddress(client_->PutAndGetContainerAsync(MoveAddress(entry, afterItemId), token));
}

Async::Task<Container> PlayQueueClient::DeletePlayQueueItemAsync(int playQueueId, int playQueueItemId,
                                                                 std::stop_token token) const {
    const QString path =
        QStringLiteral("/playQueues/%1/items/%2?includeRelated=1").arg(playQueueId).arg(playQueueItemId);
    return WithQueueAddress(client_->DeleteAsyncAndGetContainerAsync(path, token));
}

Async::Task<> PlayQueueClient::SetPlayQueueOwnerAsync(int playQueueId, const QString& ownerId,
                                                      std::stop_token token) const {
    const QueryStringBuilder query{{"own", "1"}, {"owner", ownerId}, {"window", "1"}};
    const QString path = QStringLiteral("/playQueues/%1").arg(playQueueId) + query.ToString();
    return IgnoreAnswer(client_->GetContainerAsync(path, token));
}

Async::Task<Container> PlayQueueClient::GetPlaylistsAsync(std::stop_token token) const {
    const QString path = "/playlists/all?type=%1&sort=titleSort";
    return client_->GetContainerAsync(path.arg(int(MetadataType::Playlist)), token);
}

Async::Task<Container> PlayQueueClient::CreatePlaylistAsync(const NewPlaylist& playlist, std::stop_token token) const {
    const QString type = QString::fromLatin1(EnumName(playlist.type)).toLower();
    const QString query = QStringLiteral("?type=%1&title=%2&smart=%3&uri=%4")
                              .arg(type, EscapeForm(playlist.title), ToTavuBoolean(playlist.isSmart),
                                   EscapeForm(GetLibraryUri(playlist.content)));
    return client_->PostContainerAsync("/playlists" + query, {}, token);
}

Async::Task<Container> PlayQueueClient::AddToPlaylistAsync(const TavuItem& playlist, const LibraryContent& content,
                                                           std::stop_token token) const {
    const QString query =
        QStringLiteral("?type=%1&uri=%2").arg(playlist.Get("playlistType"), EscapeForm(GetLibraryUri(content)));
    return client_->PutAndGetContainerAsync(playlist.Get("key") + query, token);
}

Async::Task<> PlayQueueClient::DeletePlaylistAsync(int playlistId, std::stop_token token) const {
    return ExpectSuccess(client_->DeleteAsync(QStringLiteral("/playlists/%1").arg(playlistId), token), token);
}

Async::Task<Container> PlayQueueClient::MovePlaylistItemAsync(int playlistId, int playlistItemId,
                                                              std::optional<int> afterItemId,
                                                              std::stop_token token) const {
    const QString entry = QStringLiteral("/playlists/%1/items/%2").arg(playlistId).arg(playlistItemId);
    return client_->PutAndGetContainerAsync(MoveAddress(entry, afterItemId), token);
}

Async::Task<Container> PlayQueueClient::DeletePlaylistItemAsync(int playlistId, int playlistItemId,
                                                                std::stop_token token) const {
    const QString path = QStringLiteral("/playlists/%1/items/%2").arg(playlistId).arg(playlistItemId);
    return client_->DeleteAsyncAndGetContainerAsync(path, token);
}

}  // namespace TavuNet
