#pragma once

namespace Tavu {

/// Where media are played from.
enum class MediaNetworkLocation { Cellular = 0, Local = 1, Remote = 2, Online = 3, Synced = 4, Device = 5 };

}  // namespace Tavu
