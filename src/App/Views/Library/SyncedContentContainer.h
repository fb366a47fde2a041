#pragma once

#include <App/Model/Lists/Listing.h>

namespace Tavu {

/// What lies on this device of a server's list. It comes in one piece, and is empty where nothing was taken along.
class SyncedContentContainer : public Listing {
public:
    /// `originalPath` is where the server has the list.
    SyncedContentContainer(QString serverId, QString originalPath);
    Async::Task<Container> ReadAsync(int count, std::stop_token token) override;

private:
    const QString path_;
};

}  // namespace Tavu
