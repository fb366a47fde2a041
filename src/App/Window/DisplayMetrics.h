#pragma once

class QScreen;
class QWindow;

namespace Tavu {

class DisplayInfoService;

/// Tells `display` the resolution and density of the screen, for callers that ask before there is a window.
void TellScreen(const QScreen& screen, DisplayInfoService& display);

/// Keeps `display`, which outlives the window, up to date with the window's size and screen.
void FollowWindow(QWindow& window, DisplayInfoService& display);

}  // namespace Tavu
