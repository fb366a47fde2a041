#include "TranscodeQueueClient.h"

#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

namespace Tavu {

using namespace TavuNet;

void TranscodeQueueClient::Start() {
    const auto token = polling_.Begin();
    for (const Server& server : servers_) LogExceptionIfFaulted(PollAsync(server, token));
}

Async::Task<> TranscodeQueueClient::PollAsync(Server server, std::stop_token token) {
    while (true) {
        const bool canAsk = server->IsAvailable() && !AppLifetimeStatus::Current()->IsSuspending();
        const bool isIdle = canAsk && co_await IsIdleAsync(server, token);
        co_await clock_.DelayAsync(isIdle ? 5 * frequency_ : frequency_, token);
    }
}

Async::Task<bool> TranscodeQueueClient::IsIdleAsync(Server server, std::stop_token token) {
    const auto client = TavuClient::FromDevice(server);
    try {
        const auto jobs = co_await client->GetContainerAsync("/sync/transcodeQueue", token);
        const auto count =
            co_await Async::RunInBackground([jobs] { return jobs->Children().size(); });  // there may be very many
        emit transcodeQueueUpdated(server, jobs);
        co_return count == 0;
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Log("TranscodeQueueClient")
            .Failed(TavuEventLevel::Warning, "getting transcode queue for {0}", client->Address());
    }
    co_return false;
}

}  // namespace Tavu
