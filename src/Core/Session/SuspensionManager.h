#pragma once

#include <Foundation/Storage/FileStorage.h>
#include <Net/Storage/SavedAny.h>
#include <Platform/Process/ProcessWide.h>

#include <QDateTime>

namespace Tavu {

/// A container of pages whose navigation state is saved and restored.
class ISavedFrame {
public:
    virtual ~ISavedFrame() = default;

    /// Returns a copy, which the thread pool writes to the disk while the frame goes on.
    virtual TavuNet::SavedDictionary SaveState() const = 0;
    virtual void RestoreState(const TavuNet::SavedDictionary& state) = 0;
};

struct SuspensionState {
    TavuNet::SavedDictionary state;
    QDateTime timeStamp = QDateTime::currentDateTimeUtc();  ///< when it was saved
};

/// The state could not be read, or is too old to be of use.
struct SuspensionManagerException : std::runtime_error, std::nested_exception {
    SuspensionManagerException() : std::runtime_error("SuspensionManager failed") {}
};

/// Saves and restores the session: the pages of every registered frame in one file, and in another the critical state,
/// which the start needs before there is a window. Main thread only.
class SuspensionManager : public Async::Object, public Platform::ProcessWide<SuspensionManager> {
public:
    static constexpr std::chrono::hours MaximumAge{4};

    SuspensionManager();

    SuspensionState sessionState;  ///< without the pages of registered frames, which keep them themselves
    SuspensionState criticalSessionState;

    /// Restores the pages that were saved under this key, if there are any.
    void RegisterFrame(const std::shared_ptr<ISavedFrame>& frame, const QString& sessionKey);
    /// Also forgets the saved pages of the frame.
    void UnregisterFrame(const QString& sessionKey);

    /// Does not fail when the disk is full: then the file of the last save is still there.
    Async::Task<> SaveAsync();
    /// Removes the saved state, so that another user does not get this user's pages. Frames keep the pages that they
    /// show.
    Async::Task<> ForgetAsync();

    // Both fail with a `SuspensionManagerException` and change nothing then.

    Async::Task<> RestoreStateAsync();
    Async::Task<> RestoreCriticalStateAsync();

private:
    using Storage = FileStorage<TavuNet::SavedDictionary>;

    void RestoreFrame(ISavedFrame& frame, const QString& sessionKey);

    std::vector<std::pair<QString, std::weak_ptr<ISavedFrame>>> frames_;
    const Storage session_;
    const Storage criticalSession_;
};

}  // namespace Tavu
