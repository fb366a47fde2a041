#pragma once

#include <App/Pages/Commands/StandardCommands.h>

namespace Tavu {

/// Takes along what the page shows (see `PageWishes::SetSyncable`). Once that is on the user's list, it lets him change
/// it and says how much is on this device; toggled when that is all of it.
struct SyncCommand {
    static constexpr auto Button = StandardAppBarButton::Sync;
    static void AddTo(PageCommands& commands, PageBase& page);
};

}  // namespace Tavu
