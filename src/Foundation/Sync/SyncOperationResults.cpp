#include "SyncOperationResults.h"

#include <Net/Tracing/Log.h>

namespace Tavu {

using namespace TavuNet;

bool SyncOperationResults::HasAny(int SyncOperationServerResults::* count) const {
    return std::ranges::any_of(results_, [&](const auto& server) { return server.*count > 0; });
}

QStringList SyncOperationResults::LostServers() const {
    QStringList servers;
    for (auto server = results_.begin(); server != results_.end(); ++server)
        if (server->hasLostConnection) servers << server.key();
    return servers;
}

void SyncOperationResults::Dump() const {
    for (auto server = results_.begin(); server != results_.end(); ++server) {
        const bool hasFailures = server->metadataFailureCount + server->resourceFailureCount > 0;
        Log("SyncOperationResults")
            .Write(hasFailures ? TavuEventLevel::Error : TavuEventLevel::Debug,
                   "Server {0} has {1} success(es), {2} metadata failure(s), {3} resource failure(s)", server.key(),
                   server->successCount, server->metadataFailureCount, server->resourceFailureCount);
    }
}

}  // namespace Tavu
