#pragma once

#include <App/Pages/Commands/StandardCommands.h>

namespace Tavu {

/// Leads the owner of the primary server to its channel store. Others do not see it.
struct ChannelStoreCommand {
    static constexpr auto Button = StandardAppBarButton::ChannelStore;
    static void AddTo(PageCommands& commands, PageBase& page);
};

}  // namespace Tavu
