#pragma once

#include <Async/Task.h>
#include <Net/Model/TavuContainer.h>
#include <Net/TavuException.h>

/// What a user can take along, and the copies that lie on this device. This application's own server has them at other
/// addresses than the servers that they came from (see `SyncPaths.h`). For objects with a client. Any thread with an
/// event loop.
namespace Tavu {

// Before: may he take it along?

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
/// Of an item, or of all that a container has.
SyncableStatus GetSyncableStatusFor(const TavuNet::TavuAddressableObject& object);
bool IsSyncable(const TavuNet::TavuAddressableObject& object);
/// Also when the user cannot take it along, but may want to know why.
bool IsSyncFunctionalityVisible(const TavuNet::TavuAddressableObject& object);
/// Of the library section that the object is in or stands for; empty for none.
QString GetLibrarySectionUuid(const TavuNet::TavuAddressableObject& object);

// What this device has.

/// There is no such copy, or no such file of it. People read the message, which leaves out the path.
struct CopyNotFoundException : TavuNet::TavuFileNotFoundException {
    explicit CopyNotFoundException(const QString& serverPath);
    const char* what() const noexcept override { return message_.constData(); }

private:
    QByteArray message_;
};

/// The item is a copy.
bool IsLocallySyncedItem(const TavuNet::TavuItem& item);
/// The item is in the library of this device.
bool IsItemFromLocalLibrary(const TavuNet::TavuItem& item);
/// One or the other: its files need no server.
bool IsOnThisDevice(const TavuNet::TavuItem& item);

/// The copy of an item, which may be the item itself; null when there is none. Its files may still be on their way:
/// `IsAccessible` tells.
Async::Task<std::shared_ptr<TavuNet::TavuItem>> GetLocallySyncedItemAsync(std::shared_ptr<TavuNet::TavuItem> item);
/// What the copy of an item came in. Fails with a `TavuException` when there is none: a `CopyNotFoundException`, unless
/// this user has no copies at all.
Async::Task<std::shared_ptr<TavuNet::TavuContainer>> GetSyncedContainerAsync(std::shared_ptr<TavuNet::TavuItem> item);
/// The copy of any container, by its path on this device's own server: "/sync/d1/s1/library/sections/2/all". Its videos
/// say what was watched here. Fails like the above.
Async::Task<std::shared_ptr<TavuNet::TavuContainer>> GetSyncedContainerAsync(QString serverPath);
/// The same as its server had it at the last run.
Async::Task<std::shared_ptr<TavuNet::TavuContainer>> ReadSyncedContainerAsync(QString serverPath);

/// What can be played of a container and of all that lies below it.
struct SyncedLeaves {
    std::shared_ptr<TavuNet::TavuContainer> present;  ///< those whose files are all here; null without a copy
    int count = 0;                                    ///< of all that are to come here
};
/// By a path like the above. With an item of the user's list, only what came for that.
Async::Task<SyncedLeaves> FindSyncedLeavesAsync(QString serverPath, std::optional<qint64> syncItemId = {});
/// For who wants to play what a server has at `address` when that server does not answer, as on a train. Null when it
/// does, or when nothing of it is here. Main thread only.
Async::Task<std::shared_ptr<TavuNet::TavuContainer>> FindCopiesWithoutServerAsync(QString serverId, QString address,
                                                                                  std::stop_token token);
/// Whether a section's list at `address` has the copy, too, as it is filtered there. False also when the copy cannot
/// tell: some servers have numbers for genres and people.
bool IsInFilteredList(const TavuNet::TavuItem& copy, const QString& address);
/// The copy of `item` among them; null when it is not there.
std::shared_ptr<TavuNet::TavuItem> FindCopy(const TavuNet::TavuContainer& copies, const TavuNet::TavuItem& item);

/// What the records of this device know a copy by.
struct SyncedItemKey {
    qint64 syncItemId = 0;
    QString ratingKey;
};
/// None for what is no copy of an item in a library.
std::optional<SyncedItemKey> GetPrimaryKey(const TavuNet::TavuItem& copy);

}  // namespace Tavu
