#pragma once

#include <App/Pages/Commands/StandardCommands.h>

#include <memory>

namespace Tavu {

class Command;

/// Chooses the player on which to play, or shows what the chosen one does. Toggled while there is one.
struct PlayersCommand {
    static constexpr auto Button = StandardAppBarButton::Players;
    static void AddTo(PageCommands& commands, PageBase& page);
    /// For a page that has buttons of its own.
    static std::shared_ptr<Command> Make(PageBase& page);
};

}  // namespace Tavu
