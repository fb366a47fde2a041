#pragma once

#include <App/Pages/Commands/StandardCommands.h>

namespace Tavu {

/// Syncs what the page shows (see `PageChrome::SetSyncable`). Once there is a sync item for it, the button opens that
/// item and shows the progress; it is toggled when everything is on this device.
struct SyncCommand {
    static constexpr auto Button = StandardAppBarButton::Sync;
    static void AddTo(PageCommands& commands, PageBase& page);
};

}  // namespace Tavu
