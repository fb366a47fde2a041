#pragma once

#include <App/Pages/Commands/StandardCommands.h>

namespace Tavu {

/// The button that opens the `PlayQueueUpNextPopup` on any page.
struct NowPlayingCommand {
    static constexpr auto Button = StandardAppBarButton::NowPlaying;
    static void AddTo(PageCommands& commands, PageBase& page);
};

}  // namespace Tavu
