#pragma once

#include <Net/Model/MediaType.h>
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

    /// What the key for Play and Pause has paused last, and on which page, which may be gone.
    struct Paused {
        const IPageBase* page = nullptr;
        std::optional<TavuNet::MediaType> type = {};
    };

private:
    bool OnKey(const QKeyEvent& event);

    Paused paused_;
};

}  // namespace Tavu
