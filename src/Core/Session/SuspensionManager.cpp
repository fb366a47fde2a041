#include "SuspensionManager.h"

#include <Net/Storage/Files.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Platform/Storage/Folders.h>

#include <QFileInfo>

using TavuNet::Log;
using TavuNet::SavedAny;
using TavuNet::SavedDictionary;

namespace Tavu {

namespace {

constexpr auto SessionStateFilename = "_sessionState.xml";
constexpr auto CriticalSessionStateFilename = "_criticalSessionState.xml";

using Storage = FileStorage<SavedDictionary>;

Async::Task<> TrySaveStateAsync(Storage storage, SavedDictionary state) {
    try {
        co_await storage.WriteAsync(state);
    } catch (const std::exception&) {
        Log("SuspensionManager").Failed("saving suspension state");
    }
}

QDateTime GetFileDateModified(const QString& filename) {
    const auto path = TavuNet::TryGetFile(Platform::DataFolder(), filename);
    return path ? QFileInfo(*path).lastModified() : QDateTime();
}

/// `kind` names the state in the log.
Async::Task<SuspensionState> ReadStateAsync(Storage storage, QString filename, const char* kind) {
    const QDateTime saved = co_await Async::RunInBackground([filename] { return GetFileDateModified(filename); });
    if (saved.isValid() && saved.msecsTo(QDateTime::currentDateTimeUtc()) >=
                               std::chrono::milliseconds(SuspensionManager::MaximumAge).count()) {
        Log("SuspensionManager").Info("Not restoring state on {0} from {1}", filename, saved.toString(Qt::ISODate));
        throw SuspensionManagerException();
    }
    try {
        co_return SuspensionState{*co_await storage.ReadAsync(), saved};
    } catch (const std::exception& failure) {
        Log("SuspensionManager")
            .Warning("Caught {0} restoring {1}: {2}", TavuNet::GetInnerExceptionChainText(std::current_exception()),
                     kind, failure.what());
        throw SuspensionManagerException();
    }
}

}  // namespace

SuspensionManager::SuspensionManager()
    : session_(SessionStateFilename), criticalSession_(CriticalSessionStateFilename) {}

void SuspensionManager::RegisterFrame(const std::shared_ptr<ISavedFrame>& frame, const QString& sessionKey) {
    for (const auto& [key, registered] : frames_)
        if (registered.lock() == frame || (key == sessionKey && !registered.expired()))
            throw std::logic_error("Frames can only be registered to one session state key");
    std::erase_if(frames_, [](const auto& registered) { return registered.second.expired(); });
    frames_.emplace_back(sessionKey, frame);
    RestoreFrame(*frame, sessionKey);
}

void SuspensionManager::UnregisterFrame(const QString& sessionKey) {
    std::erase_if(frames_, [&](const auto& registered) { return registered.first == sessionKey; });
    sessionState.state.removeIf([&](const auto& entry) { return entry.first == sessionKey; });
}

void SuspensionManager::RestoreFrame(ISavedFrame& frame, const QString& sessionKey) {
    const auto* saved = Find<SavedDictionary>(sessionState.state, sessionKey);
    if (!saved) return;
    // From now on the frame holds its pages; a second copy would only take memory. Restored pages may register further
    // frames, which changes `sessionState`, hence the copy.
    const SavedDictionary pages = *saved;
    sessionState.state.removeIf([&](const auto& entry) { return entry.first == sessionKey; });
    frame.RestoreState(pages);
}

Async::Task<> SuspensionManager::SaveAsync() {
    SavedDictionary state = sessionState.state;
    for (const auto& [key, registered] : frames_)
        if (const auto frame = registered.lock()) state.emplaceBack(key, SavedAny(frame->SaveState()));
    co_await TrySaveStateAsync(session_, std::move(state));
    co_await TrySaveStateAsync(criticalSession_, criticalSessionState.state);
}

Async::Task<> SuspensionManager::ForgetAsync() {
    sessionState = criticalSessionState = {};
    const auto session = session_.RemoveAsync(), criticalSession = criticalSession_.RemoveAsync();
    co_await session;
    co_await criticalSession;
}

Async::Task<> SuspensionManager::RestoreStateAsync() {
    sessionState = co_await ReadStateAsync(session_, SessionStateFilename, "suspension state");
    for (const auto& [key, registered] : frames_)
        if (const auto frame = registered.lock()) RestoreFrame(*frame, key);
}

Async::Task<> SuspensionManager::RestoreCriticalStateAsync() {
    criticalSessionState =
        co_await ReadStateAsync(criticalSession_, CriticalSessionStateFilename, "critical suspension state");
}

}  // namespace Tavu
