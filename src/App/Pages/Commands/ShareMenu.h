#pragma once

#include "TavuMenuFlyout.h"

#include <App/Model/Items/ShareData.h>

namespace Tavu {

/// The ways to tell others of an item.
TavuMenuFlyout::Commands MakeShareMenu(const ShareData& data);

}  // namespace Tavu
