#pragma once

#include <App/Pages/Commands/StandardCommands.h>

namespace Tavu {

/// The button that opens the page of all servers.
struct ServersCommand {
    static constexpr auto Button = StandardAppBarButton::Servers;
    static void AddTo(PageCommands& commands, PageBase& page);
};

}  // namespace Tavu
