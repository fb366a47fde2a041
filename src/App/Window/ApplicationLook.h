#pragma once

namespace Tavu {

/// Sets the font of all our windows. Call it as early as possible: it has another thread load the list of the system's
/// fonts, for which the first text would have to wait.
void SetApplicationFont();
void SetApplicationIcon();
/// Otherwise the button of a playlist "R&B" would take Alt+B.
void DisableMnemonics();

}  // namespace Tavu
