#include "GamePadKeys.h"

#include <qpa/qwindowsysteminterface.h>
#include <QWindow>

namespace Tavu {

namespace {

using namespace std::chrono_literals;
using Button = Platform::GamePads::Button;

/// Looking for game pads must not delay the first page.
constexpr auto timeForFirstPage = 1s;

constexpr auto restBeforeRepeating = 400ms;
constexpr auto pauseBetweenRepetitions = 100ms;

Qt::Key KeyOf(Button button) {
    using enum Button;
    switch (button) {
        case Up: return Qt::Key_Up;
        case Down: return Qt::Key_Down;
        case Left: return Qt::Key_Left;
        case Right: return Qt::Key_Right;
        case A: return Qt::Key_Return;
        case B: return Qt::Key_Escape;
        case X: return Qt::Key_MediaTogglePlayPause;
        case Menu: return Qt::Key_Menu;
        case LeftShoulder:
        case RightStickLeft: return Key_StepBack;
        case RightShoulder:
        case RightStickRight: return Key_StepForward;
    }
    Q_UNREACHABLE();
}

bool IsArrow(Qt::Key key) { return key >= Qt::Key_Left && key <= Qt::Key_Down; }

}  // namespace

GamePadApplicationBehavior::GamePadApplicationBehavior(QWindow& window, Platform::GamePads& pads, Async::Clock& clock)
    : window_(&window), pads_(pads), clock_(clock) {
    connect(&pads, &Platform::GamePads::changed, this, &GamePadApplicationBehavior::OnChanged);
}

void GamePadApplicationBehavior::OnActivated(bool isActive) {
    if (!isActive) Release();
    else if (!std::exchange(isOpen_, true)) TavuNet::LogExceptionIfFaulted(OpenAsync(Token()));
}

Async::Task<> GamePadApplicationBehavior::OpenAsync(std::stop_token token) {
    co_await clock_.DelayAsync(timeForFirstPage, token);
    pads_.Open();
}

void GamePadApplicationBehavior::OnChanged(Button button, bool isPressed) {
    const Qt::Key key = KeyOf(button);
    if (!isPressed) {
        if (held_ == key) Release();
        return;
    }
    Release();
    if (!window_ || !window_->isActive()) return;
    held_ = key;
    Send(QEvent::KeyPress, key);
    if (IsArrow(key)) static_cast<void>(RepeatAsync(key, repeat_.Begin()));
}

Async::Task<> GamePadApplicationBehavior::RepeatAsync(Qt::Key key, std::stop_token token) {
    co_await clock_.DelayAsync(restBeforeRepeating, token);
    while (true) {
        Send(QEvent::KeyPress, key, true);
        co_await clock_.DelayAsync(pauseBetweenRepetitions, token);
    }
}

void GamePadApplicationBehavior::Release() {
    repeat_.End();
    if (const auto key = std::exchange(held_, std::nullopt)) Send(QEvent::KeyRelease, *key);
}

/// Sends a key event the way the window system does for a keyboard, so that shortcuts react to it, too.
void GamePadApplicationBehavior::Send(QEvent::Type type, Qt::Key key, bool isRepeated) {
    if (window_) QWindowSystemInterface::handleKeyEvent(window_, type, key, Qt::NoModifier, {}, isRepeated);
}

}  // namespace Tavu
