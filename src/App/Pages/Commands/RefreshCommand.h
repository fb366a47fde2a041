#pragma once

#include "StandardCommands.h"

namespace Tavu {

/// Loads the page again.
struct RefreshCommand {
    static constexpr auto Button = StandardAppBarButton::Refresh;
    static void AddTo(PageCommands& commands, PageBase& page);
};

}  // namespace Tavu
