#include "TranscodeQueueClient.h"

#include <Foundation/Lifetime/AppLifetimeStatus.h>
#include <Net/Http/TavuClient.h>
#include <Net/Model/TavuContainer.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/TavuTrace.h>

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
    } catch (const std::exception& failure) {
        if (IsOperationCanceledException(std::current_exception())) throw;
        TavuTrace::Warning("[{0}] - {1} getting transcode queue for {2}: {3}", "TranscodeQueueClient",
                           GetInnerExceptionChainText(std::current_exception()), client->Address(), failure.what());
    }
}

}  // namespace Tavu
