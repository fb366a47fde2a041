#pragma once

#include "TavuMenuFlyout.h"

#include <App/Model/Items/ShareData.h>
#include <Platform/Desktop/Mail.h>

namespace Tavu {

/// The ways to tell others of an item.
TavuMenuFlyout::Commands MakeShareMenu(const ShareData& data);

/// Opens it in the user's mail program, or tells him that there is none.
Async::Task<> SendByMailAsync(Platform::Mail message, std::stop_token token);

}  // namespace Tavu
