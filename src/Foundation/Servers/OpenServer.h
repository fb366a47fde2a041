#pragma once

#include <Async/Task.h>
#include <Net/TavuException.h>

#include <memory>

namespace TavuNet {
class TavuServer;
}

/// Servers that somebody names by their address. Main thread only.
namespace Tavu {

/// What the user typed in as the port is none.
struct WrongPortException : TavuNet::TavuException {
    using TavuException::TavuException;
};

/// Adds the address that the user typed in to the media server that answers there, be it known or new. `serverId` is
/// for when he means a certain one. Fails with a `TavuException` that tells him why, and nothing is added then.
Async::Task<std::shared_ptr<TavuNet::TavuServer>> AddServerAddressAsync(QString host, QString port, QString serverId,
                                                                        std::stop_token token);

/// Adds the media server at `address` ("http://127.0.0.2:32400"), as if the user had typed it in, and makes it the
/// primary one. For who knows it beforehand: `./run --sample`, tests.
Async::Task<> OpenServerAsync(QString address, std::stop_token token);

}  // namespace Tavu
