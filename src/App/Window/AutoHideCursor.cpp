#include "AutoHideCursor.h"

#include <Foundation/Preferences/Preferences.h>

#include <QCoreApplication>
#include <QEvent>
#include <QWindow>

namespace Tavu {

namespace {

constexpr std::chrono::seconds restBeforeHiding{3};

}  // namespace

AutoHideCursorApplicationBehavior::AutoHideCursorApplicationBehavior(QWindow& window, Preferences& preferences,
                                                                     Async::Clock& clock)
    : window_(&window), preferences_(preferences), clock_(clock) {}

AutoHideCursorApplicationBehavior::~AutoHideCursorApplicationBehavior() { ShowCursor(); }

void AutoHideCursorApplicationBehavior::OnInitializingProcess() {
    window_->installEventFilter(this);
    preferences_.AutoHideMouseCursor.Follow(this, [this] { Refresh(); });
}

void AutoHideCursorApplicationBehavior::SetAutoHideMouseCursorPageOverride(bool isHiding) {
    isPageOverride_ = isHiding;
    Refresh();
}

bool AutoHideCursorApplicationBehavior::eventFilter(QObject* window, QEvent* event) {
    switch (event->type()) {
        case QEvent::KeyPress:
            isAtKeys_ = true;
            if (isHidden_) TakePointerAway();
            break;
        case QEvent::MouseButtonPress: ShowCursor(); break;  // and it stays visible while the button is down
        case QEvent::TouchEnd: emit pointerUsed(); break;
        // Qt shows the pointer of the item that comes under it, as when a popup closes.
        case QEvent::CursorChange:
            if (isHidden_) window_->setCursor(Qt::BlankCursor);
            break;
        case QEvent::MouseMove:
        case QEvent::MouseButtonRelease:
            isAtKeys_ = false;
            emit pointerUsed();
            if (!AutoHideMouseCursor()) break;
            ShowCursor();
            static_cast<void>(HideCursorLaterAsync(rest_.Begin()));
            break;
        default: break;
    }
    return ApplicationBehavior::eventFilter(window, event);
}

bool AutoHideCursorApplicationBehavior::AutoHideMouseCursor() const {
    return isPageOverride_ || preferences_.AutoHideMouseCursor();
}

void AutoHideCursorApplicationBehavior::Refresh() {
    if (AutoHideMouseCursor()) HideCursor();
    else ShowCursor();
}

void AutoHideCursorApplicationBehavior::HideCursor() {
    rest_.End();
    if (!window_ || std::exchange(isHidden_, true)) return;
    window_->setCursor(Qt::BlankCursor);
    if (isAtKeys_) TakePointerAway();
}

/// What is below the hidden pointer would look selected, beside the item that has the focus. Until the user presses a
/// key, it stays marked: a click would still go there.
void AutoHideCursorApplicationBehavior::TakePointerAway() {
    QEvent leave(QEvent::Leave);
    QCoreApplication::sendEvent(window_, &leave);
}

void AutoHideCursorApplicationBehavior::ShowCursor() {
    rest_.End();
    if (std::exchange(isHidden_, false) && window_) window_->unsetCursor();
}

Async::Task<> AutoHideCursorApplicationBehavior::HideCursorLaterAsync(std::stop_token token) {
    co_await clock_.DelayAsync(restBeforeHiding, token);
    HideCursor();
}

}  // namespace Tavu
