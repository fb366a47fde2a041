#pragma once

#include "PlayQueue.h"

#include <Foundation/Storage/FileStorage.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

/// A play queue as it is stored in its file.
struct PlayQueueState {
    TavuNet::TavuContainerState container;
    bool hasBeenEdited = false;
    QStringList selectedAddresses;

    void Members(TavuNet::Saved& saved);
};

/// Stores the last local play queue of one user and one kind of media. Main thread only.
class PlayQueueStorage : public Async::Object {
public:
    /// `userId` is that of the account; none while nobody is signed in.
    PlayQueueStorage(TavuNet::MediaType type, std::optional<qint64> userId);

    /// Null when there is no file, or it cannot be read; the latter is logged.
    Async::Task<std::shared_ptr<PlayQueueState>> ReadAsync();
    /// When new versions come faster than the disk can write them, only the last one is written. Failures are logged.
    Async::Task<> WriteAsync(std::shared_ptr<PlayQueue> queue);

private:
    const TavuNet::MediaType type_;
    const FileStorage<PlayQueueState> file_;
    Async::Lock writing_;
    std::shared_ptr<PlayQueue> next_;  ///< the version to write next; null when the last one is on the disk
};

}  // namespace Tavu
