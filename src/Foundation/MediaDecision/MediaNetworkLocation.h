#pragma once

namespace TavuNet {
class TavuItem;
}

namespace Tavu {

/// Where media are played from. Each place has a quality of its own among the preferences.
enum class MediaNetworkLocation {
    Cellular = 0,
    Local = 1,
    Remote = 2,
    Online = 3,  ///< a channel or another source beside the library
    Synced = 4,  ///< taken along to this device
    Device = 5,  ///< this device's own library
};

/// For an item with a client. Any thread.
MediaNetworkLocation GetMediaLocation(const TavuNet::TavuItem& item);

}  // namespace Tavu
