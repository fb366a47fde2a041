#pragma once

#include "ItemTypes.h"
#include "TavuHub.h"
#include "TavuLyricLine.h"

#include <Net/Devices/TavuNetworkConnection.h>
#include <Net/Http/QueryString.h>

#include <QDate>

namespace TavuNet {

class TavuContainer;

/// Values of a container's "identifier", which tells where the container comes from.
inline constexpr std::string_view LibraryIdentifier = "com.tavuapp.plugins.library";
inline constexpr std::string_view MyTavuIdentifier = "com.tavuapp.plugins.mytavu";

/// One thing in a server's library: a film, a track, a show, a section, a hub, a playlist, a setting, a user. Its
/// functions use its own attributes, those of its container, and what its client knows of the server.
///
/// Its children (media, tags, entries of a hub) are created together on first access. An item can outlive its
/// container. Always create it with `std::make_shared`, since its media refer to it with a weak pointer.
class TavuItem : public TavuAddressableObject, public std::enable_shared_from_this<TavuItem> {
public:
    /// An item that no server sent, with the client, address and attributes of `container`.
    TavuItem(const TavuContainer& container, TavuItemType type);
    /// An item that `client` received, in a container with this address and these properties.
    TavuItem(const std::shared_ptr<const Document>& document, Document::Element element,
             std::shared_ptr<const TavuClient> client, QString containerAddress, PropertyContainer containerProperties);
    TavuItem(const TavuItem&) = delete;
    /// Creates the item for an element below this one, as part of the same container.
    std::shared_ptr<TavuItem> ReadItem(Document::Element element) const;
    void ToXml(XmlWriter& writer) const;

    /// Whether both are the same item on the same server, loaded with the same amount of detail.
    bool operator==(const TavuItem& other) const;

    TavuItemType Type() const { return type_; }
    QString containerAddress;               ///< the base for relative addresses in the item
    PropertyContainer containerProperties;  ///< the attributes of the container, as the server sent them
    QueryStringBuilder addressParameters;   ///< the query that is added to the item's address
    bool isDetailedItem = false;            ///< loaded with everything that the server knows of the item

    // The item's server and address.
    /// A client for the server that the item names, or else for the one that it came from, with that server's present
    /// connection.
    std::shared_ptr<const TavuClient> Client() const override;
    /// The client that received the item, whichever server the item names.
    const std::shared_ptr<const TavuClient>& OriginalClient() const { return client_; }
    QString Address() const;
    QString GetAddress() const override { return Address(); }
    QString GetFullPath(std::string_view attribute) const override { return MakeFullPath(Get(attribute)); }
    /// Empty for an empty path.
    QString MakeFullPath(const QString& path) const;
    /// The complete address if there is a client, with the access token if the rules allow it.
    QString MakeAbsoluteUrl(const QString& path) const;
    QString AbsoluteUrl() const { return MakeAbsoluteUrl(Address()); }

    // The item's children.
    const std::vector<std::shared_ptr<TavuMedia>>& Media() const { return LoadedChildren().media; }
    void AddMedia(std::shared_ptr<TavuMedia> media);
    void ReplaceMedia(const TavuMedia& old, std::shared_ptr<TavuMedia> media);
    const std::vector<TavuTag>& Tags() const override;
    const std::vector<TavuThumb>& Thumbs() const { return LoadedChildren().thumbs; }
    const std::vector<TavuLocation>& Locations() const { return LoadedChildren().locations; }
    const std::vector<TavuLyricLine>& LyricLines() const { return LoadedChildren().lyricLines; }
    const std::vector<TavuHubItem>& HubItems() const { return LoadedChildren().hubItems; }
    const std::vector<TavuRelated>& Related() const { return LoadedChildren().related; }
    const std::vector<TavuNetworkConnection>& NetworkConnections() const { return LoadedChildren().networkConnections; }
    const std::optional<TavuExtras>& Extras() const { return LoadedChildren().extras; }
    const std::optional<TavuOnDeck>& OnDeck() const { return LoadedChildren().onDeck; }
    /// Whether we created the media ourselves, because the server only named a file.
    bool IsMediaSynthesized() const { return LoadedChildren().isMediaSynthesized; }

    // The item's type.
    bool IsVideoItem() const { return TavuNet::IsVideoItem(type_); }
    bool IsMusicItem() const { return type_ == TavuItemType::TrackItem; }
    bool IsPhotoItem() const { return type_ == TavuItemType::PhotoItem; }
    bool IsEpisodeItem() const { return type_ == TavuItemType::EpisodeItem; }
    bool IsMediaItem() const { return IsVideoItem() || IsMusicItem() || IsPhotoItem(); }
    bool IsDirectory() const { return type_ >= TavuItemType::Directory; }
    bool IsLibrarySection() const { return TavuNet::IsLibrarySection(type_); }
    /// Fails with a `std::logic_error` unless the item is a video, track or photo.
    TavuNet::MediaType MediaType() const;

    // The item's origin. These functions, and those that tell what the user may do, need an item with a client.
    bool IsLibraryItem() const;
    bool IsMyTavuItem() const;
    bool IsChannelItem() const;
    bool IsModernChannelItem() const { return IsChannelItem() && !IsMediaSynthesized(); }
    bool IsFromKnownServer() const;
    bool IsItemFromSecondaryServer() const;
    bool IsLocalOrOwnedLibraryItem() const;
    QString ServerName() const;
    QString ServerId() const;
    QString LibrarySectionUuid() const;

    // Values of the item's attributes.
    QString GetTitle() const override;
    std::optional<int> MetadataId() const { return Get<std::optional<int>>("ratingKey"); }
    /// None unless the item is an entry of a play queue.
    std::optional<int> PlayQueueItemId() const { return Get<std::optional<int>>("playQueueItemID"); }
    bool IsRecommendedItem() const { return !Get("recommender").isEmpty(); }
    bool IsPaged() const { return GetBoolean("paging"); }
    bool IsDeferred() const { return Get<int>("deferred") == 1; }
    bool IsAllLeavesItem() const { return Get("key").endsWith("allLeaves"); }
    bool IsAccessible() const;
    bool IsAccessibilityKnown() const;
    std::chrono::milliseconds Duration() const { return std::chrono::milliseconds(Get<int>("duration")); }
    /// Null when unknown.
    QDate OriginallyAvailable() const;

    // What the user did with the item. The setters only change this object; the caller has to inform the server.
    int ViewCount() const { return Get<int>("viewCount"); }
    void SetViewCount(int count);
    std::chrono::milliseconds ViewOffset() const { return std::chrono::milliseconds(Get<int>("viewOffset")); }
    void SetViewOffset(std::chrono::milliseconds offset);
    /// The user's own rating, or else the public one.
    std::optional<double> Rating() const;
    void SetRating(std::optional<double> rating);

    // What the user may do with the item.
    /// Whether the server stores for this user what was watched and rated.
    bool IsPersonalizableItem() const;
    bool CanMarkAsWatched() const;
    bool CanMarkAsUnwatched() const;
    bool CanRate() const;
    bool CanDelete() const;
    bool CanQueue() const { return IsModernChannelItem() || !IsRecommendedItem(); }
    bool CanShare() const { return Has("url"); }
    bool CanRecommend() const { return Has("url"); }

private:
    struct Children {
        std::vector<std::shared_ptr<TavuMedia>> media;
        std::vector<TavuThumb> thumbs;
        std::vector<TavuLocation> locations;
        std::vector<TavuLyricLine> lyricLines;
        std::vector<TavuHubItem> hubItems;
        std::vector<TavuRelated> related;
        std::vector<TavuNetworkConnection> networkConnections;
        std::optional<TavuExtras> extras;
        std::optional<TavuOnDeck> onDeck;
        bool isMediaSynthesized = false;
    };

    Children& LoadedChildren() const;
    void ReadChildren();
    void ReadChild(std::string_view name, Document::Element element);
    void AppendHubData();
    void SynthesizeMedia();
    /// Whether the item itself is played, unlike a show.
    bool IsLeaf() const { return IsMediaItem() && type_ != TavuItemType::GenericVideoItem; }

    TavuItemType type_;
    std::shared_ptr<const TavuClient> client_;                ///< the client that received the item
    mutable std::shared_ptr<const TavuClient> chosenClient_;  ///< the result of `Client`; null before the first call
    mutable std::uint32_t choice_ = 0;            ///< the publication number of the server list that it was chosen from
    mutable std::unique_ptr<Children> children_;  ///< null before the first access
};

/// Compares and hashes items by address, for sets and maps of items from a single server.
struct TavuItemEqualityComparer {
    bool operator()(const std::shared_ptr<TavuItem>& item, const std::shared_ptr<TavuItem>& other) const {
        return item->Address() == other->Address();
    }
    std::size_t operator()(const std::shared_ptr<TavuItem>& item) const { return qHash(item->Address()); }
};

}  // namespace TavuNet
