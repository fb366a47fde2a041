#pragma once

namespace TavuNet {
class TavuItem;
}

namespace Tavu {

/// Where media are played from. The user can choose a quality for several of these.
enum class MediaNetworkLocation {
    Cellular = 0,
    Local = 1,
    Remote = 2,
    Online = 3,  ///< a channel or another source outside of the library
    Synced = 4,  ///< downloaded to this device
    Device = 5,  ///< this device's own library
};

/// `item` needs a client. Any thread.
MediaNetworkLocation GetMediaLocation(const TavuNet::TavuItem& item);

}  // namespace Tavu
