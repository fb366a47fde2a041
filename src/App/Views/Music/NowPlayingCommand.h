#pragma once

#include <App/Pages/Commands/StandardCommands.h>

namespace Tavu {

/// Leads from any page to what plays, or did.
struct NowPlayingCommand {
    static constexpr auto Button = StandardAppBarButton::NowPlaying;
    static void AddTo(PageCommands& commands, PageBase& page);
};

}  // namespace Tavu
