#pragma once

namespace Tavu {

/// Of all our windows. The sooner, the better: another thread looks through the fonts of the system meanwhile, which
/// the first text waits for.
void SetApplicationFont();
void SetApplicationIcon();

}  // namespace Tavu
