#pragma once

#include <App/Model/Lists/Listing.h>

namespace Tavu {

/// What lies on this device of a server's list. It comes in one piece, and is empty where nothing was taken along.
class SyncedContentContainer : public Listing {
public:
    /// `originalPath` is where the server has the list, and `type` what is wanted of it.
    SyncedContentContainer(QString serverId, QString originalPath, TavuNet::MetadataType type);
    Async::Task<Container> ReadAsync(int count, std::stop_token token) override;

private:
    const QString path_;
    const TavuNet::MetadataType type_;
};

}  // namespace Tavu
