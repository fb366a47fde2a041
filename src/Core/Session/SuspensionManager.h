#pragma once

#include <Foundation/Storage/FileStorage.h>
#include <Net/Storage/SavedAny.h>
#include <Platform/Process/ProcessWide.h>

#include <QDateTime>

namespace Tavu {

/// Something with pages that stand there again after a restart.
class ISavedFrame {
public:
    virtual ~ISavedFrame() = default;

    /// Copies: the thread pool writes them while the frame goes on.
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

/// Keeps what brings the user back to where he was: the pages of every registered frame in one file, and what the start
/// needs before there is a window in another. Main thread only.
class SuspensionManager : public Async::Object, public Platform::ProcessWide<SuspensionManager> {
public:
    static constexpr std::chrono::hours MaximumAge{4};

    SuspensionManager();

    SuspensionState sessionState;  ///< without the pages of registered frames, which have them
    SuspensionState criticalSessionState;

    /// Brings back the pages that were saved under this name, when there are any.
    void RegisterFrame(const std::shared_ptr<ISavedFrame>& frame, const QString& sessionKey);
    /// And forgets its pages.
    void UnregisterFrame(const QString& sessionKey);

    /// Never fails for a full disk: the file of before is still there then.
    Async::Task<> SaveAsync();
    /// For when it would bring somebody else to where the user was. Frames keep their pages.
    Async::Task<> ForgetAsync();

    // Both fail with a `SuspensionManagerException`; everything is as before then.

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
