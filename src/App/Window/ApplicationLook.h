#pragma once

namespace Tavu {

/// Font and icon of all our windows.
void SetApplicationLook();

}  // namespace Tavu
