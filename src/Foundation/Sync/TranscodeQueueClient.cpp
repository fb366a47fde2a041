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
        if (server->IsAvailable() && !AppLifetimeStatus::Current()->IsSuspending()) co_await TryAskAsync(server, token);
        co_await clock_.DelayAsync(frequency_, token);
    }
}

Async::Task<> TranscodeQueueClient::TryAskAsync(Server server, std::stop_token token) {
    const auto client = TavuClient::FromDevice(server);
    try {
        const auto jobs = co_await client->GetContainerAsync("/sync/transcodeQueue", token);
        co_await Async::RunInBackground([jobs] { return jobs->Children().size(); });  // there may be very many
        emit transcodeQueueUpdated(server, jobs);
    } catch (const std::exception&) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        Log("TranscodeQueueClient")
            .Failed(TavuEventLevel::Warning, "getting transcode queue for {0}", client->Address());
    }
}

}  // namespace Tavu
