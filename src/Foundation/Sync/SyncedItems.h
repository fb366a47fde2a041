#pragma once

#include <Async/Task.h>
#include <Foundation/Library/ItemKeys.h>
#include <Net/Model/TavuContainer.h>
#include <Net/TavuException.h>

#include <functional>

/// Which items can be synced, and the copies on this device. This application's own server has the copies at other
/// addresses than their original servers (see `SyncPaths.h`). For objects with a client. Any thread with an event loop.
namespace Tavu {

class SyncStorage;

// Whether the user can sync an item.

enum class SyncableStatus {
    Syncable = 0,
    SharedSectionSyncNotAllowed = 1,
    ContentSourceNotSupported = 2,
    TavuAccountSignInRequired = 3,
    HomeUserNotAllowed = 4,
    UserIsNotOwner = 5,  ///< somebody else has synced content on this device
    ContentNotSyncable = 6,
    SecondaryServersNotSyncable = 7,
    ServerTavuAccountSignInRequired = 8,
    UnknownServer = 9,
    SyncNotSupported = 10,
};
/// For an item, or for everything in a container.
SyncableStatus GetSyncableStatusFor(const TavuNet::TavuAddressableObject& object);
bool IsSyncable(const TavuNet::TavuAddressableObject& object);
/// Also true when the user cannot sync the object, but may want to know why.
bool IsSyncFunctionalityVisible(const TavuNet::TavuAddressableObject& object);
/// The uuid of the library section that the object is in or stands for; empty for none.
QString GetLibrarySectionUuid(const TavuNet::TavuAddressableObject& object);

// Copies on this device.

/// There is no such copy, or no such file of it. People read the message, which leaves out the path.
struct CopyNotFoundException : TavuNet::TavuFileNotFoundException {
    /// Looks whether the disk is there, which may block.
    CopyNotFoundException(const QString& serverPath, const SyncStorage& storage);
    const char* what() const noexcept override { return message_.constData(); }

    const bool isDiskMissing;

private:
    QByteArray message_;
};

/// The item is a copy.
bool IsLocallySyncedItem(const TavuNet::TavuItem& item);
/// The item is in the library of this device.
bool IsItemFromLocalLibrary(const TavuNet::TavuItem& item);
/// Either of the two: its files can be played without a network.
bool IsOnThisDevice(const TavuNet::TavuItem& item);

/// The key of the item on its server, also for a copy.
ItemKey OriginalKeyOf(const TavuNet::TavuItem& item);

/// The copy of an item, which may be the item itself; null when there is none. Its files may still be on their way:
/// `IsAccessible` tells.
Async::Task<std::shared_ptr<TavuNet::TavuItem>> GetLocallySyncedItemAsync(std::shared_ptr<TavuNet::TavuItem> item);
/// The same, but null when the disk does not answer at once: one that sleeps takes seconds.
Async::Task<std::shared_ptr<TavuNet::TavuItem>> GetLocallySyncedItemAtOnceAsync(std::shared_ptr<TavuNet::TavuItem> item,
                                                                                std::stop_token token);
/// Those of the copies whose files are here.
Async::Task<TavuNet::TavuContainer::Items> FindDownloadedAsync(TavuNet::TavuContainer::Items copies);
/// The container that has the copy of an item. Fails with a `TavuException` when there is none: a
/// `CopyNotFoundException`, unless this user has no copies at all.
Async::Task<std::shared_ptr<TavuNet::TavuContainer>> GetSyncedContainerAsync(std::shared_ptr<TavuNet::TavuItem> item);
/// The copy of any container, by its path on this device's own server: "/sync/d1/s1/library/sections/2/all". Its videos
/// say what was watched here. Fails like the above.
Async::Task<std::shared_ptr<TavuNet::TavuContainer>> GetSyncedContainerAsync(QString serverPath);
/// The same, but as the server had it at the last run, without what was watched here.
Async::Task<std::shared_ptr<TavuNet::TavuContainer>> ReadSyncedContainerAsync(QString serverPath);

/// The playable items of a container and of all containers below it.
struct SyncedLeaves {
    std::shared_ptr<TavuNet::TavuContainer> present;  ///< those whose files are all here; null without a copy
    int count = 0;                                    ///< of all items, also those that have yet to be downloaded
};
/// `serverPath` is a path like the above. With a `syncItemId`, only what was downloaded for that sync item counts.
Async::Task<SyncedLeaves> FindSyncedLeavesAsync(QString serverPath, std::optional<qint64> syncItemId = {});
using IsTitleWanted = std::function<bool(const QString& title)>;  ///< called on the thread pool
/// The films, shows, albums and so on whose files are here, from all servers. Empty for a user without copies.
Async::Task<std::shared_ptr<TavuNet::TavuContainer>> FindCopiesByTitleAsync(IsTitleWanted isWanted);
/// The copies of what a server has at `address`, for when that server cannot be reached, as on a train. Null when it
/// can, or when there are no copies. Main thread only.
Async::Task<std::shared_ptr<TavuNet::TavuContainer>> FindCopiesWithoutServerAsync(QString serverId, QString address,
                                                                                  std::stop_token token);
/// Whether the copy passes the filters in the `address` of a section's list. False also when the copy does not show it:
/// some servers filter genres and people by number.
bool IsInFilteredList(const TavuNet::TavuItem& copy, const QString& address);
/// The copy of `item` in `copies`; null when there is none.
std::shared_ptr<TavuNet::TavuItem> FindCopy(const TavuNet::TavuContainer& copies, const TavuNet::TavuItem& item);

/// The key of a copy in `LocalDatabase`.
struct SyncedItemKey {
    qint64 syncItemId = 0;
    QString ratingKey;
};
/// None for an item that is no copy from a library.
std::optional<SyncedItemKey> GetPrimaryKey(const TavuNet::TavuItem& copy);

}  // namespace Tavu
