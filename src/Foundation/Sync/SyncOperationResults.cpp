#include "SyncOperationResults.h"

#include <Net/Tracing/TavuTrace.h>

namespace Tavu {

using namespace TavuNet;

bool SyncOperationResults::HasAny(int SyncOperationServerResults::* count) const {
    return std::ranges::any_of(results_, [&](const auto& server) { return server.*count > 0; });
}

void SyncOperationResults::Dump() const {
    for (auto server = results_.begin(); server != results_.end(); ++server) {
        const bool hasFailures = server->metadataFailureCount + server->resourceFailureCount > 0;
        TavuTrace::Trace(hasFailures ? TavuEventLevel::Error : TavuEventLevel::Debug,
                         "[{0}] - Server {1} has {2} success(es), {3} metadata failure(s), {4} resource failure(s)",
                         "SyncOperationResults", server.key(), server->successCount, server->metadataFailureCount,
                         server->resourceFailureCount);
    }
}

}  // namespace Tavu
