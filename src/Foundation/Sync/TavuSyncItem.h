#pragma once

#include "TavuSyncItemMetadataType.h"

#include <Async/Cancellation.h>
#include <Net/Account/MyTavuAccount.h>
#include <Net/Model/Document.h>
#include <Net/Model/ItemTypes.h>
#include <Net/Model/MediaSettings.h>
#include <Net/TavuException.h>

namespace Tavu {

enum class TavuSyncItemState { Pending = 0, Processing = 1, Complete = 2, Failed = 3 };
/// Which limit applies.
enum class TavuSyncItemScope { All = 0, Duration = 1, Count = 2 };
enum class SyncLocationType { Directory = 0, Item = 1 };
enum class SyncLocationSource { Library = 0, Channel = 1 };
enum class SyncItemLimitType { ByNumberOfItems = 0, ByDurationMinutes = 1, ByDurationHours = 2 };

/// Where on its server the content is: "library://<uuid of the section>/directory/%2Flibrary%2Fmetadata%2F7".
struct TavuSyncLocation {
    /// None for a text that is no complete address.
    static std::optional<TavuSyncLocation> FromUri(const QString& uri);

    QString path;  ///< the key on the server, "/library/metadata/7"; null for addresses of another form
    SyncLocationSource source = SyncLocationSource::Library;
    SyncLocationType type = SyncLocationType::Directory;
    QString uri;  ///< as it was written

    /// The name behind the scheme: a section's uuid, or a channel's identifier.
    QString Host() const;
    bool IsLibrarySection() const;

    void Members(TavuNet::Saved& saved);
};

struct TavuSyncItem;

/// The limit of a sync item, as the user sets it.
struct SyncItemLimit {
    SyncItemLimitType type = SyncItemLimitType::ByNumberOfItems;
    int count = 0;

    /// The limit of the item, or the default for its kind of media.
    static SyncItemLimit FromSyncItem(const TavuSyncItem& item);
};

/// A part of a server's library that the signed-in user wants to have on this device. The account service keeps the
/// sync items, the server converts the media, and this device downloads them. A plain value.
struct TavuSyncItem {
    static constexpr qint64 NewId = -1;  ///< until the account service has given the item its own

    /// From a document "SyncItem". Fails with an `XmlException` for any other, and for one without an identifier.
    static TavuSyncItem FromXml(const QByteArray& text);

    qint64 id = NewId;
    std::optional<int> version;
    QString rootTitle;
    QString title;
    TavuSyncItemMetadataType metadataType = TavuSyncItemMetadataType::Unknown;
    QString serverId;
    QString failure;
    QString failureCode;
    std::optional<TavuSyncItemState> state;
    std::optional<int> itemsCount;
    std::optional<int> itemsCompleteCount;    ///< the server has converted them, or failed to
    std::optional<int> itemsSuccessfulCount;  ///< the server has converted them
    std::optional<int> itemsReadyCount;       ///< this device can download them
    std::optional<int> itemsDownloadedCount;  ///< this device has them
    std::optional<qint64> totalSize;          ///< bytes
    TavuNet::MediaSettings settings;
    TavuSyncItemScope scope = TavuSyncItemScope::All;
    bool unwatched = false;  ///< only items that were not watched yet
    std::optional<int> countLimit;
    std::optional<std::chrono::milliseconds> durationLimit;
    std::optional<TavuSyncLocation> location;

    /// Whether the account service knows the item.
    bool HasValidId() const { return id >= 0; }
    bool IsDownloaded() const { return itemsCount && itemsCount == itemsDownloadedCount; }
    bool IsComplete() const { return state == TavuSyncItemState::Complete; }
    /// Whether its server has looked, and found nothing that the user wants.
    bool IsEmpty() const { return IsComplete() && itemsCount == 0; }
    /// Whether the film, album or the like was deleted on its server. A section, or a filter, may be empty for a while.
    bool IsGoneFromServer() const { return IsEmpty() && !unwatched && location && !location->IsLibrarySection(); }
    /// Whether everything that the user wants of it is on this device. For an item that `SyncListManager` has
    /// corrected.
    bool IsSynced() const { return IsComplete() && IsDownloaded() && !IsGoneFromServer(); }
    bool HasReadyItems() const { return itemsReadyCount.value_or(0) > 0; }
    std::optional<int> ItemsFailedOnServerCount() const;
    /// Takes over how far the server is, from a newer answer about the same item. False when nothing has changed.
    bool TakeStatus(const TavuSyncItem& newer);

    /// "Season 1 (Home) - 10 episodes"
    QString ToDescription() const;
    /// Without a limit everything is synced.
    void SetLimit(const std::optional<SyncItemLimit>& limit);
    /// The item in the form that the account service expects: "?SyncItem%5BmachineIdentifier%5D=…"
    QString ToQueryString() const;

    void Members(TavuNet::Saved& saved);
};

/// What this device is to sync.
struct TavuSyncList {
    /// From a document "SyncList". Fails with an `XmlException` for any other. For the thread pool.
    static TavuSyncList FromXml(const QByteArray& text);

    QList<TavuSyncItem> syncItems;
    qint64 ownerId = TavuNet::MyTavuAccount::InvalidUserId;  ///< only in the saved file; owns the synced content
    QString ownerName;

    /// Whether any item has media ready to download.
    bool ItemsReady() const;

    void Members(TavuNet::Saved& saved);
};

/// The default number of items to keep on this device.
int GetDefaultSyncLimit(TavuSyncItemMetadataType type);
TavuSyncItemMetadataType ToTavuSyncItemMetadataType(TavuNet::TavuItemType type);
constexpr bool IsVideo(TavuSyncItemMetadataType type) {
    using enum TavuSyncItemMetadataType;
    return type == Movie || type == Episode || type == Clip;
}

/// Reads an answer about sync items with `Result::FromXml`, on the thread pool. Fails with a `TavuException`.
template <class Result>
Async::Task<Result> ReadSyncAnswerAsync(Async::Task<QByteArray> answer) {
    const QByteArray text = co_await answer;
    try {
        co_return co_await Async::RunInBackground([text] { return Result::FromXml(text); });
    } catch (const TavuNet::XmlException& failure) {
        throw TavuNet::TavuException(failure.what());
    }
}

}  // namespace Tavu
