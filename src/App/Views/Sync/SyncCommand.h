#pragma once

#include <App/Pages/Commands/StandardCommands.h>

namespace Tavu {

/// Takes along what the page shows (see `PageWishes::SetSyncable`). Toggled while that is on the user's list, which it
/// then lets him change.
struct SyncCommand {
    static constexpr auto Button = StandardAppBarButton::Sync;
    static void AddTo(PageCommands& commands, PageBase& page);
};

}  // namespace Tavu
