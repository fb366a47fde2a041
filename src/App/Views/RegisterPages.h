#pragma once

namespace Tavu {

/// Tells `NavigationHelper` which pages there are, and which QML files show them, and the pages which standard commands
/// there are, and the settings which sections. Once, at the start.
void RegisterPages();

}  // namespace Tavu
