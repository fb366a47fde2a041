#pragma once

#include "ItemTypes.h"
#include "TavuHub.h"
#include "TavuLyricLine.h"

#include <Net/Devices/TavuNetworkConnection.h>
#include <Net/Http/QueryString.h>

#include <QDate>

namespace TavuNet {

class TavuContainer;

/// What containers say of where they come from, under "identifier".
inline constexpr std::string_view LibraryIdentifier = "com.tavuapp.plugins.library";
inline constexpr std::string_view MyTavuIdentifier = "com.tavuapp.plugins.mytavu";

/// One thing in a server's library: a film, a track, a show, a section, a hub, a playlist, a setting, a user. It
/// answers from its own attributes, those of the container that it came in, and what its client knows of the server.
///
/// What stands below it (media, tags, entries of a hub) is made when somebody first asks for any of it. An item can be
/// kept without its container. It is always made with `std::make_shared`, so that its media find back to it.
class TavuItem : public TavuAddressableObject, public std::enable_shared_from_this<TavuItem> {
public:
    /// One that no server sent, as if it came in `container`.
    TavuItem(const TavuContainer& container, TavuItemType type);
    /// One that a server sent, by `client`, in the container that is described.
    TavuItem(const std::shared_ptr<const Document>& document, Document::Element element,
             std::shared_ptr<const TavuClient> client, QString containerAddress, PropertyContainer containerProperties);
    TavuItem(const TavuItem&) = delete;
    /// One that came in the same container and stands somewhere below this one.
    std::shared_ptr<TavuItem> ReadItem(Document::Element element) const;
    void ToXml(XmlWriter& writer) const;

    /// The same thing on the same server, known in the same detail.
    bool operator==(const TavuItem& other) const;

    TavuItemType Type() const { return type_; }
    QString containerAddress;               ///< where the item's own addresses begin
    PropertyContainer containerProperties;  ///< the attributes of the container, as the server sent them
    QueryStringBuilder addressParameters;   ///< go with the item's address
    bool isDetailedItem = false;            ///< the server was asked for everything that it knows of the item

    // Where it is.
    /// The best client for the server that the item names, else for the one that it came from, as that is reached now.
    std::shared_ptr<const TavuClient> Client() const override;
    /// The one that it came by, whatever it names.
    const std::shared_ptr<const TavuClient>& OriginalClient() const { return client_; }
    QString Address() const;
    QString GetAddress() const override { return Address(); }
    QString GetFullPath(std::string_view attribute) const override { return MakeFullPath(Get(attribute)); }
    /// Nothing stays nothing.
    QString MakeFullPath(const QString& path) const;
    /// Complete where the client is known, with the access token where the rules allow it.
    QString MakeAbsoluteUrl(const QString& path) const;
    QString AbsoluteUrl() const { return MakeAbsoluteUrl(Address()); }

    // What stands below it.
    const std::vector<std::shared_ptr<TavuMedia>>& Media() const { return Below().media; }
    void AddMedia(std::shared_ptr<TavuMedia> media);
    void ReplaceMedia(const TavuMedia& old, std::shared_ptr<TavuMedia> media);
    const std::vector<TavuTag>& Tags() const override;
    const std::vector<TavuThumb>& Thumbs() const { return Below().thumbs; }
    const std::vector<TavuLocation>& Locations() const { return Below().locations; }
    const std::vector<TavuLyricLine>& LyricLines() const { return Below().lyricLines; }
    const std::vector<TavuHubItem>& HubItems() const { return Below().hubItems; }
    const std::vector<TavuRelated>& Related() const { return Below().related; }
    const std::vector<TavuNetworkConnection>& NetworkConnections() const { return Below().networkConnections; }
    const std::optional<TavuExtras>& Extras() const { return Below().extras; }
    const std::optional<TavuOnDeck>& OnDeck() const { return Below().onDeck; }
    /// The server named a file and no media, so these are our guess.
    bool IsMediaSynthesized() const { return Below().isMediaSynthesized; }

    // What kind of thing it is.
    bool IsVideoItem() const { return TavuNet::IsVideoItem(type_); }
    bool IsMusicItem() const { return type_ == TavuItemType::TrackItem; }
    bool IsPhotoItem() const { return type_ == TavuItemType::PhotoItem; }
    bool IsEpisodeItem() const { return type_ == TavuItemType::EpisodeItem; }
    bool IsMediaItem() const { return IsVideoItem() || IsMusicItem() || IsPhotoItem(); }
    bool IsDirectory() const { return type_ >= TavuItemType::Directory; }
    bool IsLibrarySection() const { return TavuNet::IsLibrarySection(type_); }
    /// Fails with a `std::logic_error` for what is neither video, track nor photo.
    TavuNet::MediaType MediaType() const;

    // Where it comes from. This, and what the user may do, is for items with a client.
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

    // What its attributes say.
    QString GetTitle() const override;
    std::optional<int> MetadataId() const { return Get<std::optional<int>>("ratingKey"); }
    /// None for what is no entry of a play queue.
    std::optional<int> PlayQueueItemId() const { return Get<std::optional<int>>("playQueueItemID"); }
    bool IsRecommendedItem() const { return !Get("recommender").isEmpty(); }
    bool IsPaged() const { return GetBoolean("paging"); }
    bool IsDeferred() const { return Get<int>("deferred") == 1; }
    bool IsAllLeavesItem() const { return Get("key").endsWith("allLeaves"); }
    bool IsAccessible() const;
    bool IsAccessibilityKnown() const;
    std::chrono::milliseconds Duration() const { return std::chrono::milliseconds(Get<int>("duration")); }
    /// Null when nobody knows.
    QDate OriginallyAvailable() const;

    // What the user did with it. Changes stay here: telling the server is the caller's work.
    int ViewCount() const { return Get<int>("viewCount"); }
    void SetViewCount(int count);
    std::chrono::milliseconds ViewOffset() const { return std::chrono::milliseconds(Get<int>("viewOffset")); }
    void SetViewOffset(std::chrono::milliseconds offset);
    /// The user's, else the world's.
    std::optional<double> Rating() const;
    void SetRating(std::optional<double> rating);

    // What the user may do with it.
    /// The server keeps what this user watched and rated.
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

    Children& Below() const;
    void ReadChildren();
    void ReadChild(std::string_view name, Document::Element element);
    void AppendHubData();
    void SynthesizeMedia();
    /// It is played itself, unlike a show.
    bool IsLeaf() const { return IsMediaItem() && type_ != TavuItemType::GenericVideoItem; }

    TavuItemType type_;
    std::shared_ptr<const TavuClient> client_;                ///< it came by this one
    mutable std::shared_ptr<const TavuClient> chosenClient_;  ///< null until somebody asks
    mutable std::uint32_t choice_ = 0;                        ///< the publication that it was made from
    mutable std::unique_ptr<Children> below_;                 ///< the same
};

/// For sets and maps of items that come from one server, where the address alone tells them apart.
struct TavuItemEqualityComparer {
    bool operator()(const std::shared_ptr<TavuItem>& item, const std::shared_ptr<TavuItem>& other) const {
        return item->Address() == other->Address();
    }
    std::size_t operator()(const std::shared_ptr<TavuItem>& item) const { return qHash(item->Address()); }
};

}  // namespace TavuNet
