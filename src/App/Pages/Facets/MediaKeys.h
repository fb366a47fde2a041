#pragma once

#include <Platform/Desktop/MediaControls.h>

class QKeyEvent;

namespace Tavu {

class AcceleratorDispatcher;

/// Media keys, the shortcuts of players, game pads and the desktop's media widget: what is pressed there is a command
/// to the page that the user is on. Main thread only.
class MediaKeys : public QObject {
public:
    /// Both live longer.
    MediaKeys(AcceleratorDispatcher& keys, const Platform::MediaControls& controls);

private:
    static bool OnKey(const QKeyEvent& event);
};

}  // namespace Tavu
