#pragma once

#include <App/Pages/Commands/StandardCommands.h>

namespace Tavu {

/// Opens the status page, from the menu behind the dots.
struct StatusCommand {
    static constexpr auto Button = StandardAppBarButton::Status;
    static void AddTo(PageCommands& commands, PageBase& page);
};

}  // namespace Tavu
