#pragma once

#include "PlayQueue.h"

#include <Foundation/Storage/FileStorage.h>
#include <Net/Model/SavedItems.h>

namespace Tavu {

/// A play queue as its file has it.
struct PlayQueueState {
    TavuNet::TavuContainerState container;
    bool hasBeenEdited = false;
    QStringList selectedAddresses;

    void Members(TavuNet::Saved& saved);
};

/// Keeps the last play queue of this device that one user had of one kind of media. Main thread only.
class PlayQueueStorage : public Async::Object {
public:
    /// `userId` is that of the account; none while nobody is signed in.
    PlayQueueStorage(TavuNet::MediaType type, std::optional<qint64> userId);

    /// Null when there is no file, or none that anybody can read: then the log has a line about it.
    Async::Task<std::shared_ptr<PlayQueueState>> ReadAsync();
    /// Of the versions that come faster than the disk takes them, only the last one is written. What goes wrong is
    /// logged.
    Async::Task<> WriteAsync(std::shared_ptr<PlayQueue> queue);

private:
    const TavuNet::MediaType type_;
    const FileStorage<PlayQueueState> file_;
    Async::Lock writing_;
    std::shared_ptr<PlayQueue> next_;  ///< to be written; null when it is on the disk
};

}  // namespace Tavu
