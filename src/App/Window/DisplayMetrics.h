#pragma once

class QScreen;
class QWindow;

namespace Tavu {

class DisplayInfoService;

/// Enough for those who ask before there is a window.
void TellScreen(const QScreen& screen, DisplayInfoService& display);

/// From now on `display`, which outlives the window, knows how large that is and on which screen.
void FollowWindow(QWindow& window, DisplayInfoService& display);

}  // namespace Tavu
