#pragma once

#include <Async/Task.h>
#include <Net/TavuException.h>

#include <memory>

namespace TavuNet {
class TavuServer;
}

/// Adds servers by their address. Main thread only.
namespace Tavu {

/// The user has entered an invalid port.
struct WrongPortException : TavuNet::TavuException {
    using TavuException::TavuException;
};

/// Whoever answers at the address says that he is the server `serverId`, for which the user has an access token, but
/// does not prove it.
struct UnprovedServerException : TavuNet::TavuException {
    UnprovedServerException(const QString& explanation, QString serverId)
        : TavuException(explanation), serverId(std::move(serverId)) {}

    QString serverId;
};

/// Adds the address that the user has entered to the media server that answers there, whether that is known or new.
/// `serverId` is set when the user has said which server that is. Otherwise the user only wants to get to the server,
/// so one that has this address already stays as it is. A restricted user can only add addresses of servers that the
/// account lists. Fails with a `TavuException` that explains the reason to the user, and then adds nothing.
Async::Task<std::shared_ptr<TavuNet::TavuServer>> AddServerAddressAsync(QString host, QString port, QString serverId,
                                                                        std::stop_token token);

/// Adds the media server at `address` ("http://127.0.0.2:32400"), as if the user had entered it, and makes it the
/// primary one. For callers that know the address beforehand: `./run --sample`, tests.
Async::Task<> OpenServerAsync(QString address, std::stop_token token);

}  // namespace Tavu
