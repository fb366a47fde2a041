#pragma once

#include <QString>

namespace TavuNet {
class TavuClient;
}

namespace Tavu {

/// A user's picture from the account service, which scales it itself, as `Picture.source` takes it. `size` is what it
/// takes on a page. Empty without an address.
QString ToAvatar(const QString& address, int size, double scaleFactor);
/// One that `client` told of.
QString ToAvatar(const TavuNet::TavuClient& client, const QString& address, int size, double scaleFactor);

}  // namespace Tavu
