#include "PlayQueueStorage.h"

#include <Net/Tools/Chunks.h>
#include <Net/Tools/EnumNames.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

namespace {

/// "PlayQueues/7/VideoPlayQueue.xml"
QString FileName(MediaType type, std::optional<qint64> userId) {
    const QString folder = userId ? QStringLiteral("PlayQueues/%1/").arg(*userId) : QString();
    return folder + QString::fromLatin1(EnumName(type)) + "PlayQueue.xml";
}

/// Converts the items in portions: they belong to this thread, and a whole library takes longer than a frame.
Async::Task<TavuContainerState> ToStateAsync(PlayQueue::Container queue) {
    constexpr std::size_t itemsAtOnce = 200;
    TavuContainer heading(*queue, {});
    heading.CopyProperties(*queue);
    TavuContainerState state = ToState(heading);
    for (const auto& items : Chunks(queue->Children(), itemsAtOnce)) {
        state.items += ToState(TavuContainer(*queue, items)).items;
        co_await Async::Delay({});
    }
    co_return state;
}

}  // namespace

void PlayQueueState::Members(Saved& saved) {
    saved("Container", container);
    saved("HasBeenEdited", hasBeenEdited);
    saved("MultiSelectedItems", selectedAddresses);
}

PlayQueueStorage::PlayQueueStorage(MediaType type, std::optional<qint64> userId)
    : type_(type), file_(FileName(type, userId)) {}

Async::Task<std::shared_ptr<PlayQueueState>> PlayQueueStorage::ReadAsync() {
    const auto turn = co_await writing_.Obtain();
    if (!co_await file_.IsAvailableAsync()) co_return nullptr;
    try {
        co_return co_await file_.ReadAsync();
    } catch (const FileStorageException&) {
        const auto exception = std::current_exception();
        Log("ApplicationPlayQueueManager").Failed(exception, "while deserializing {0} PQ", EnumName(type_));
        CrashReportHelper::LogException(exception);
    }
    co_return nullptr;
}

Async::Task<> PlayQueueStorage::WriteAsync(std::shared_ptr<PlayQueue> queue) {
    next_ = std::move(queue);
    const auto turn = co_await writing_.Obtain();
    const auto next = std::exchange(next_, nullptr);
    if (!next) co_return;  // another call has written this version already
    try {
        PlayQueueState state{.container = co_await ToStateAsync(next->GetContainer()),
                             .hasBeenEdited = next->HasBeenEdited(),
                             .selectedAddresses = next->GetOrigin().selectedAddresses};
        co_await file_.WriteAsync(std::move(state));
    } catch (const FileStorageException&) {
        // Already logged.
    }
}

}  // namespace Tavu
