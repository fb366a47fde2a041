#pragma once

#include <Net/Http/TavuClient.h>
#include <Net/Model/ItemTypes.h>

namespace TavuNet {

/// Whether the server keeps play queues at all. Main thread, elsewhere for copies.
bool MeetsRequirementsForPlayQueues(const TavuServer& server);

/// The play queues and playlists that a media server keeps. Whoever changes one gets it back as it is then, mostly a
/// window of it: servers send long queues in part. Any thread with an event loop.
class PlayQueueClient {
public:
    using Container = TavuClient::Container;

    explicit PlayQueueClient(TavuClient::Pointer client) : client_(std::move(client)) {}

    /// What is in the library, and which of it.
    struct LibraryContent {
        QString librarySectionUuid;
        QString address;                                ///< of a list or of an item
        MetadataType leafType = MetadataType::Unknown;  ///< what is played of it in the end
        bool isUnwatched = false;                       ///< only what nobody has watched yet
    };
    /// "library://<section>/directory/<address>"
    static QString GetLibraryUri(const LibraryContent& content);

    struct Order {
        bool isShuffled = false;
        bool isContinuous = false;  ///< goes on with what follows in the library
    };

    struct NewPlayQueue {
        MediaType mediaType = MediaType::Invalid;
        Order order = {};
        LibraryContent content = {};  ///< not sent without a leaf type
        QString playlistId = {};      ///< null for none
        int extrasPrefixCount = 0;    ///< so many trailers come before the film
        QString firstItemKey = {};    ///< has no effect together with trailers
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
    /// They all stand in one address, so a server may refuse very many.
    Async::Task<Container> CreatePlayQueueFromLibrarySubsetAsync(MediaType mediaType, Order order,
                                                                 const LibrarySubset& subset,
                                                                 std::stop_token token = {}) const;

    /// For content that this device keeps: asks no server for a queue, but finds what is played in the end. The answer
    /// has no "playQueueID".
    static Async::Task<Container> CreatePlayQueueFromSyncedItemsAsync(Container items, std::stop_token token = {});

    // Queues go by their "playQueueID", their entries by "playQueueItemID".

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
    /// To the beginning when there is no entry to come after.
    Async::Task<Container> MovePlayQueueItemAsync(int playQueueId, int playQueueItemId, std::optional<int> afterItemId,
                                                  std::stop_token token = {}) const;
    Async::Task<Container> DeletePlayQueueItemAsync(int playQueueId, int playQueueItemId,
                                                    std::stop_token token = {}) const;
    /// `ownerId` is the identifier of the device that plays it from now on.
    Async::Task<> SetPlayQueueOwnerAsync(int playQueueId, const QString& ownerId, std::stop_token token = {}) const;

    // Playlists go by their "ratingKey", their entries by "playlistItemID".

    /// By their titles.
    Async::Task<Container> GetPlaylistsAsync(std::stop_token token = {}) const;

    struct NewPlaylist {
        PlaylistType type = PlaylistType::None;
        QString title = {};
        bool isSmart = false;  ///< it has whatever the address of its content lists
        LibraryContent content = {};
    };
    /// The answer holds the playlist.
    Async::Task<Container> CreatePlaylistAsync(const NewPlaylist& playlist, std::stop_token token = {}) const;
    /// The same.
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
