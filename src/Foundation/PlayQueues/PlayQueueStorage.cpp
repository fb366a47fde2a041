#include "PlayQueueStorage.h"

#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// "PlayQueues/7/VideoPlayQueue.xml"
QString FileName(MediaType type, std::optional<qint64> userId) {
    const QString folder = userId ? QStringLiteral("PlayQueues/%1/").arg(*userId) : QString();
    return folder + QString::fromLatin1(EnumName(type)) + "PlayQueue.xml";
}

}  // namespace

void PlayQueueState::Members(Saved& saved) {
    saved("Container", container);
    saved("HasBeenEdited", hasBeenEdited);
    saved("MultiSelectedItems", selectedAddresses);
}

PlayQueueStorage::PlayQueueStorage(MediaType type, std::optional<qint64> userId)
    : type_(type), file_(FileName(type, userId)) {}

Async::Task<std::shared_ptr<PlayQueue>> PlayQueueStorage::ReadAsync() {
    const auto turn = co_await writing_.Obtain();
    if (!co_await file_.IsAvailableAsync()) co_return nullptr;
    try {
        const auto state = co_await file_.ReadAsync();
        const auto container = co_await Async::RunInBackground([state] { return ToContainer(state->container); });
        if (!container) throw TavuException("Its server is not known any more");
        co_return std::make_shared<PlayQueue>(
            container, type_,
            PlayQueue::Origin{
                .isLocal = true, .hasBeenEdited = state->hasBeenEdited, .selectedAddresses = state->selectedAddresses});
    } catch (const std::exception& failure) {
        const auto exception = std::current_exception();
        TavuTrace::Error("[{0}] - {1} while deserializing {2} PQ: {3}", "ApplicationPlayQueueManager",
                         GetInnerExceptionChainText(exception), EnumName(type_), failure.what());
        CrashReportHelper::LogException(exception);
    }
    co_return nullptr;
}

Async::Task<> PlayQueueStorage::WriteAsync(std::shared_ptr<PlayQueue> queue) {
    next_ = std::move(queue);
    const auto turn = co_await writing_.Obtain();
    const auto next = std::exchange(next_, nullptr);
    if (!next) co_return;  // whoever had the turn before has written it
    try {
        co_await file_.WriteAsync({.container = ToState(*next->GetContainer()),
                                   .hasBeenEdited = next->HasBeenEdited(),
                                   .selectedAddresses = next->GetOrigin().selectedAddresses});
    } catch (const FileStorageException&) {
        // It is in the log.
    }
}

}  // namespace Tavu
