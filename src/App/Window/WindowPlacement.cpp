#include "WindowPlacement.h"

#include "WindowState.h"

#include <Foundation/Preferences/Preferences.h>

#include <QGuiApplication>
#include <QScreen>

namespace Tavu {

namespace {

/// A window that is about to fill the screen can report its new size before its new state.
constexpr std::chrono::milliseconds restBeforeRemembering{300};

}  // namespace

WindowPlacement WindowPlacement::Remembered(const Preferences& preferences) {
    return {.size = {preferences.WindowWidth(), preferences.WindowHeight()},
            .visibility = preferences.StartInFullScreen() ? QWindow::FullScreen
                          : preferences.StartMaximized()  ? QWindow::Maximized
                                                          : QWindow::Windowed};
}

QVariantMap WindowPlacement::Properties() const {
    const QSize room = size.boundedTo(QGuiApplication::primaryScreen()->availableSize());
    return {{"width", room.width()}, {"height", room.height()}, {"visible", true}, {"visibility", visibility}};
}

KeepWindowPlacementApplicationBehavior::KeepWindowPlacementApplicationBehavior(QWindow& window,
                                                                               Preferences& preferences,
                                                                               Async::Clock& clock)
    : window_(&window), preferences_(preferences), clock_(clock) {
    const auto rememberLater = [this] { static_cast<void>(RememberLaterAsync(rest_.Begin())); };
    connect(&window, &QWindow::widthChanged, this, rememberLater);
    connect(&window, &QWindow::heightChanged, this, rememberLater);
    connect(&window, &QWindow::visibilityChanged, this, rememberLater);
    connect(&window, &QWindow::visibleChanged, this, [this](bool isVisible) {
        if (!isVisible) Remember();  // the program may end before a delayed save
    });
}

Async::Task<> KeepWindowPlacementApplicationBehavior::RememberLaterAsync(std::stop_token token) {
    co_await clock_.DelayAsync(restBeforeRemembering, token);
    Remember();
}

void KeepWindowPlacementApplicationBehavior::Remember() {
    if (!window_) return;
    const auto states = window_->windowStates();
    if (states.testFlag(Qt::WindowMinimized)) return;
    const auto together = preferences_.Together();
    preferences_.StartInFullScreen.Set(WindowState::IsFullScreenBeyondPage());
    preferences_.StartMaximized.Set(states.testFlag(Qt::WindowMaximized));
    if (states != Qt::WindowNoState) return;
    preferences_.WindowWidth.Set(window_->width());
    preferences_.WindowHeight.Set(window_->height());
}

}  // namespace Tavu
