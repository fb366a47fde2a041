#pragma once

#include <QString>

namespace TavuNet {
class TavuClient;
}

namespace Tavu {

/// The `Picture.source` for a user's picture on the account service, which scales it itself. `size` is its edge on the
/// page, in device-independent pixels. Empty without an address.
QString ToAvatar(const QString& address, int size, double scaleFactor);
/// The same for an address that `client` has sent.
QString ToAvatar(const TavuNet::TavuClient& client, const QString& address, int size, double scaleFactor);

}  // namespace Tavu
