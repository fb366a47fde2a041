#pragma once

#include <QObject>

#include <map>
#include <memory>

struct _ManetteDevice;
struct _ManetteMonitor;

namespace Platform {

/// The game pads of this computer, all as one: people take the next, or plug one in meanwhile. Main thread only.
class GamePads : public QObject {
    Q_OBJECT
public:
    /// The cross and the left stick are both the arrows. Of the right stick only the way to the sides is known.
    enum class Button { Up, Down, Left, Right, A, B, X, LeftShoulder, RightShoulder, RightStickLeft, RightStickRight };

    GamePads();
    ~GamePads() override;

    /// Looks for them. Takes some milliseconds, so not while people wait for the first page.
    void Open();

signals:
    /// Also when a pad is unplugged while somebody holds its button.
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
