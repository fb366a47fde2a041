#pragma once

#include <QHash>
#include <QString>

#include <algorithm>

namespace Tavu {

/// How much of a server's tree a run knows.
enum class KnownTree {
    Whole,
    WithGaps,    ///< a document came empty, or a picture or subtitle file did not come at all
    Incomplete,  ///< part of the tree was not walked, for whatever reason
};

/// How the walk over one server's metadata went.
struct SyncOperationServerResults {
    int successCount = 0;  ///< containers and resources that were downloaded, or already present
    int metadataFailureCount = 0;
    int resourceFailureCount = 0;
    bool hasLostConnection = false;  ///< its metadata or media could not all be read, because the network went away
    KnownTree tree = KnownTree::Whole;
    int fileCount = 0;  ///< that the walk has found so far

    void LowerTo(KnownTree known) { tree = std::max(tree, known); }
};

/// The results by server id. Files of a server whose tree was not walked completely are not cleaned up, since some that
/// are still wanted may be unknown.
class SyncOperationResults {
public:
    SyncOperationServerResults& FindOrCreate(const QString& serverId) { return results_[serverId]; }
    bool ContainsServer(const QString& serverId) const { return results_.contains(serverId); }
    bool IsIncomplete(const QString& serverId) const { return results_[serverId].tree == KnownTree::Incomplete; }

    /// Those whose connection was lost.
    QStringList LostServers() const;
    bool HasMetadataFailures() const { return HasAny(&SyncOperationServerResults::metadataFailureCount); }
    bool HasResourceFailures() const { return HasAny(&SyncOperationServerResults::resourceFailureCount); }

    /// Writes a line for each server to the log.
    void Dump() const;

private:
    bool HasAny(int SyncOperationServerResults::* count) const;

    QHash<QString, SyncOperationServerResults> results_;
};

}  // namespace Tavu
