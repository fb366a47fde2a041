#pragma once

#include <QFlags>

namespace Tavu {

class PageBase;
class PageCommands;

/// Commands that any page may ask for (see `PageBase::AddStandardAppBar`).
enum class StandardAppBarButton {
    None = 0,
    Sync = 2,
    ChannelStore = 4,
    Players = 8,
    Refresh = 16,
    Servers = 32,
    NowPlaying = 64,
    Status = 128,
    Default = Players | NowPlaying | Status
};
Q_DECLARE_FLAGS(StandardAppBarButtons, StandardAppBarButton)
Q_DECLARE_OPERATORS_FOR_FLAGS(StandardAppBarButtons)

/// Registers a standard command. It belongs to a feature and is defined in the folder of that feature, whose
/// CMakeLists.txt names the type, as in `COMMANDS RefreshCommand`:
///
///     struct RefreshCommand {
///         static constexpr auto Button = StandardAppBarButton::Refresh;
///         /// Called while the page is being constructed.
///         static void AddTo(PageCommands& commands, PageBase& page);
///     };
///
/// A button without a registered command is left out of every page.
template <class StandardCommand>
void RegisterStandardCommand() {
    RegisterStandardCommand(StandardCommand::Button, &StandardCommand::AddTo);
}
void RegisterStandardCommand(StandardAppBarButton button, void (*addTo)(PageCommands&, PageBase&));

/// Adds the commands in an order that is the same on all pages.
void AddStandardCommands(PageCommands& commands, PageBase& page, StandardAppBarButtons buttons);

}  // namespace Tavu
