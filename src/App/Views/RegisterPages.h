#pragma once

namespace Tavu {

/// Tells `NavigationHelper` which pages there are, and which QML files show them. Once, at the start.
void RegisterPages();

}  // namespace Tavu
