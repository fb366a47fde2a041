#pragma once

#include <Net/Http/TavuClient.h>
#include <Net/Model/ItemTypes.h>

namespace TavuNet {

/// Whether the server supports play queues. Main thread only, but any thread for a copy of a server.
bool MeetsRequirementsForPlayQueues(const TavuServer& server);

/// The play queues and playlists that a media server keeps. Requests that change one return its new state, mostly a
/// window of it, since servers only send a part of a long queue. Any thread with an event loop.
class PlayQueueClient {
public:
    using Container = TavuClient::Container;

    explicit PlayQueueClient(TavuClient::Pointer client) : client_(std::move(client)) {}

    /// Selects content of a library section.
    struct LibraryContent {
        QString librarySectionUuid;
        QString address;                                ///< of a list or of an item
        MetadataType leafType = MetadataType::Unknown;  ///< the type of what is finally played
        bool isUnwatched = false;                       ///< only unwatched items
    };
    /// "library://<section>/directory/<address>"
    static QString GetLibraryUri(const LibraryContent& content);

    struct Order {
        bool isShuffled = false;
        bool isContinuous = false;  ///< continues with what follows in the library
    };

    struct NewPlayQueue {
        MediaType mediaType = MediaType::Invalid;
        Order order = {};
        LibraryContent content = {};  ///< not sent without a leaf type
        QString playlistId = {};      ///< null for none
        int extrasPrefixCount = 0;    ///< the number of trailers before the film
        QString firstItemKey = {};    ///< where to begin; not sent together with trailers
    };
    Async::Task<Container> CreatePlayQueueAsync(const NewPlayQueue& queue, std::stop_token token = {}) const;

    /// Some items of a section.
    struct LibrarySubset {
        QString librarySectionUuid;
        int librarySectionId = 0;
        MetadataType leafType = MetadataType::Unknown;
        MetadataType itemType = MetadataType::Unknown;    ///< of the items themselves
        MetadataType sourceType = MetadataType::Unknown;  ///< of the list that they were chosen from
        QList<int> metadataIds = {};
        bool isUnwatched = false;
    };
    /// All identifiers are part of one URL, so a server may refuse very many of them.
    Async::Task<Container> CreatePlayQueueFromLibrarySubsetAsync(MediaType mediaType, Order order,
                                                                 const LibrarySubset& subset,
                                                                 std::stop_token token = {}) const;

    /// For downloaded content: collects everything playable in `items` instead of creating a queue on a server. The
    /// result has no "playQueueID".
    static Async::Task<Container> CreatePlayQueueFromSyncedItemsAsync(Container items, std::stop_token token = {});

    // Queues are identified by their "playQueueID", their entries by "playQueueItemID".

    enum class Related { Exclude, Include };

    /// The part of the queue around an entry, or its beginning.
    Async::Task<Container> GetPlayQueueAsync(int playQueueId, std::optional<int> centeredPlayQueueItemId,
                                             Related related, std::stop_token token = {}) const;

    enum class Place { AtTheEnd, Next };
    Async::Task<Container> AddToPlayQueueAsync(int playQueueId, std::optional<MediaType> mediaType,
                                               const LibraryContent& content, Place place,
                                               std::stop_token token = {}) const;
    Async::Task<Container> ShufflePlayQueueAsync(int playQueueId, bool shuffle, MediaType mediaType,
                                                 std::stop_token token = {}) const;
    /// Moves an entry behind `afterItemId`, or to the beginning without one.
    Async::Task<Container> MovePlayQueueItemAsync(int playQueueId, int playQueueItemId, std::optional<int> afterItemId,
                                                  std::stop_token token = {}) const;
    Async::Task<Container> DeletePlayQueueItemAsync(int playQueueId, int playQueueItemId,
                                                    std::stop_token token = {}) const;
    /// `ownerId` is the identifier of the device that plays it from now on.
    Async::Task<> SetPlayQueueOwnerAsync(int playQueueId, const QString& ownerId, std::stop_token token = {}) const;

    // Playlists are identified by their "ratingKey", their entries by "playlistItemID".

    /// All playlists, sorted by title.
    Async::Task<Container> GetPlaylistsAsync(std::stop_token token = {}) const;

    struct NewPlaylist {
        PlaylistType type = PlaylistType::None;
        QString title = {};
        bool isSmart = false;  ///< always contains what the address of its content lists at the time
        LibraryContent content = {};
    };
    /// Returns a container with the playlist.
    Async::Task<Container> CreatePlaylistAsync(const NewPlaylist& playlist, std::stop_token token = {}) const;
    /// Returns a container with the playlist, too.
    Async::Task<Container> AddToPlaylistAsync(const TavuItem& playlist, const LibraryContent& content,
                                              std::stop_token token = {}) const;

    Async::Task<> DeletePlaylistAsync(int playlistId, std::stop_token token = {}) const;
    Async::Task<Container> MovePlaylistItemAsync(int playlistId, int playlistItemId, std::optional<int> afterItemId,
                                                 std::stop_token token = {}) const;
    Async::Task<Container> DeletePlaylistItemAsync(int playlistId, int playlistItemId,
                                                   std::stop_token token = {}) const;

private:
    TavuClient::Pointer client_;
};

}  // namespace TavuNet
