#include "StandardCommands.h"

#include <map>

namespace Tavu {

namespace {

std::map<StandardAppBarButton, void (*)(PageCommands&, PageBase&)> registered;

}  // namespace

void RegisterStandardCommand(StandardAppBarButton button, void (*addTo)(PageCommands&, PageBase&)) {
    registered[button] = addTo;
}

void AddStandardCommands(PageCommands& commands, PageBase& page, StandardAppBarButtons buttons) {
    using enum StandardAppBarButton;
    for (const auto button : {NowPlaying, Players, ChannelStore, Sync, Status, Servers, Refresh})
        if (buttons.testFlag(button) && registered.contains(button)) registered[button](commands, page);
}

}  // namespace Tavu
