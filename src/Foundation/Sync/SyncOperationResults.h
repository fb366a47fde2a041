#pragma once

#include <QHash>
#include <QString>

namespace Tavu {

/// How the walk over one server's metadata went.
struct SyncOperationServerResults {
    int successCount = 0;  ///< containers and pictures that were brought here, or were here already
    int metadataFailureCount = 0;
    int resourceFailureCount = 0;
    bool isIncomplete = false;  ///< something was not walked, for whatever reason
    int fileCount = 0;          ///< that it has for this device, as far as it was walked
};

/// By server. One that was not walked to the end has more than is known of it, so nothing of it is cleaned up.
class SyncOperationResults {
public:
    SyncOperationServerResults& FindOrCreate(const QString& serverId) { return results_[serverId]; }
    bool ContainsServer(const QString& serverId) const { return results_.contains(serverId); }
    bool IsIncomplete(const QString& serverId) const { return results_[serverId].isIncomplete; }

    bool HasMetadataFailures() const { return HasAny(&SyncOperationServerResults::metadataFailureCount); }
    bool HasResourceFailures() const { return HasAny(&SyncOperationServerResults::resourceFailureCount); }

    /// Writes a line for each server to the log.
    void Dump() const;

private:
    bool HasAny(int SyncOperationServerResults::* count) const;

    QHash<QString, SyncOperationServerResults> results_;
};

}  // namespace Tavu
