#pragma once

#include "TavuMenuFlyout.h"

#include <App/Model/Items/ShareData.h>
#include <Platform/Desktop/Mail.h>

namespace Tavu {

/// The menu for sharing an item: copy its text and link, or send them by e-mail.
TavuMenuFlyout::Commands MakeShareMenu(const ShareData& data);

/// Opens the message in the user's mail program, or says that there is none.
Async::Task<> SendByMailAsync(Platform::Mail message, std::stop_token token);

}  // namespace Tavu
