#pragma once

#include <App/Model/Lists/Listing.h>

namespace Tavu {

/// The items of a server's list that were copied to this device. The list is read completely, and is empty when nothing
/// was copied.
class SyncedContentContainer : public Listing {
public:
    /// `originalPath` is the path of the list on the server, `type` that of the items to list.
    SyncedContentContainer(QString serverId, QString originalPath, TavuNet::MetadataType type);
    Async::Task<Container> ReadAsync(int count, std::stop_token token) override;

private:
    const QString path_;
    const TavuNet::MetadataType type_;
};

}  // namespace Tavu
