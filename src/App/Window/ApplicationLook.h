#pragma once

#include <functional>

namespace Tavu {

/// Font and icon of all our windows.
void SetApplicationLook(const std::function<void()>& betweenFonts = [] {});

}  // namespace Tavu
