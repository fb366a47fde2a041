#pragma once

#include <QObject>

#include <map>
#include <memory>

struct _ManetteDevice;
struct _ManetteMonitor;

namespace Platform {

/// The game pads of this computer, all as one: people may take another one, or plug one in meanwhile. Main thread only.
class GamePads : public QObject {
    Q_OBJECT
public:
    /// The directional pad and the left stick both count as the arrows. The right stick is only followed to the sides.
    enum class Button {
        Up,
        Down,
        Left,
        Right,
        A,
        B,
        X,
        Menu,
        LeftShoulder,
        RightShoulder,
        RightStickLeft,
        RightStickRight
    };

    GamePads();
    ~GamePads() override;

    /// Looks for game pads. Takes some milliseconds, so not before the first page is shown.
    void Open();

signals:
    /// Also emitted when a pad is unplugged while one of its buttons is held.
    void changed(Platform::GamePads::Button button, bool isPressed);

private:
    class Pad;
    struct Unref {
        void operator()(void* object) const;
    };

    void Add(_ManetteDevice* device);

    std::unique_ptr<_ManetteMonitor, Unref> monitor_;
    std::map<_ManetteDevice*, std::unique_ptr<Pad>> pads_;
};

}  // namespace Platform
