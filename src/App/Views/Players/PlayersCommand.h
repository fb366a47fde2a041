#pragma once

#include <App/Pages/Commands/StandardCommands.h>

#include <memory>

namespace Tavu {

class Command;

/// The command that opens the list of players or, when one is selected, shows what it plays. Toggled while a player is
/// selected.
struct PlayersCommand {
    static constexpr auto Button = StandardAppBarButton::Players;
    static void AddTo(PageCommands& commands, PageBase& page);
    /// For a page that shows the command on a button of its own.
    static std::shared_ptr<Command> Make(PageBase& page);
};

}  // namespace Tavu
