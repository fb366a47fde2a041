#pragma once

#include <Async/Scope.h>
#include <Core/Application/ApplicationBehavior.h>
#include <Platform/Desktop/GamePads.h>

#include <QPointer>

class QWindow;

namespace Tavu {

/// Key codes for buttons of game pads that match none of Qt's keys; Qt does not use these values. They skip some
/// seconds back and forward in what plays.
inline constexpr auto Key_StepBack = Qt::Key(0x01f00000);
inline constexpr auto Key_StepForward = Qt::Key(0x01f00001);

/// Translates the buttons of game pads into key events while the window is the active one: arrows, Enter for A, Escape
/// for B, and the media keys. Pages need no code of their own for game pads.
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
    std::optional<Qt::Key> held_;  ///< the key of the button that is held down; of several, the last one
    Async::Latest repeat_{Token()};
    bool isOpen_ = false;
};

}  // namespace Tavu
