#pragma once

#include <Platform/Desktop/MediaControls.h>

class QKeyEvent;

namespace Tavu {

class AcceleratorDispatcher;
class IPageBase;

/// Turns media keys, the shortcuts of players, game pads and the buttons of the desktop's media widget into commands
/// for the current page. Main thread only.
class MediaKeys : public QObject {
public:
    /// Both outlive this object.
    MediaKeys(AcceleratorDispatcher& keys, const Platform::MediaControls& controls);

private:
    bool OnKey(const QKeyEvent& event);

    const IPageBase* pausedOn_ = nullptr;  ///< the page on which the key has paused the music last; it may be gone
};

}  // namespace Tavu
