#pragma once

#include <Async/Scope.h>
#include <Core/Application/ApplicationBehavior.h>
#include <Platform/Desktop/GamePads.h>

#include <QPointer>

class QWindow;

namespace Tavu {

/// Keys that only game pads have, beside those that Qt names. They lie where Qt has none. What plays goes some seconds
/// forward and back with them.
inline constexpr auto Key_StepBack = Qt::Key(0x01f00000);
inline constexpr auto Key_StepForward = Qt::Key(0x01f00001);

/// Lets game pads type into the window while it is the active one: the arrows, Enter for A, Escape for B, and the keys
/// of what plays. Pages need not know of them.
class GamePadApplicationBehavior : public ApplicationBehavior, public Async::Object {
public:
    GamePadApplicationBehavior(QWindow& window, Platform::GamePads& pads, Async::Clock& clock);

    void OnActivated(bool isActive) override;

private:
    Async::Task<> OpenAsync(std::stop_token token);
    void OnChanged(Platform::GamePads::Button button, bool isPressed);
    Async::Task<> RepeatAsync(Qt::Key key, std::stop_token token);
    void Release();
    void Send(QEvent::Type type, Qt::Key key, bool isRepeated = false);

    const QPointer<QWindow> window_;
    Platform::GamePads& pads_;
    Async::Clock& clock_;
    std::optional<Qt::Key> held_;  ///< the one that was pressed last
    Async::Latest repeat_{Token()};
    bool isOpen_ = false;
};

}  // namespace Tavu
