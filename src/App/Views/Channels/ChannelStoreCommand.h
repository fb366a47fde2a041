#pragma once

#include <App/Pages/Commands/StandardCommands.h>

namespace Tavu {

/// Opens the channel store of the primary server. Only the owner of the server sees this command.
struct ChannelStoreCommand {
    static constexpr auto Button = StandardAppBarButton::ChannelStore;
    static void AddTo(PageCommands& commands, PageBase& page);
};

}  // namespace Tavu
