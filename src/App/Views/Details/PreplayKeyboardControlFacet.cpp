#include "PreplayKeyboardControlFacet.h"

#include <App/Pages/PageBase.h>
#include <App/Window/AcceleratorDispatcher.h>
#include <Net/Tracing/Log.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>

#include <QKeyEvent>

namespace Tavu {

using TavuNet::LogExceptionIfFaulted;

void PreplayKeyboardControlFacet::OnNavigatedTo(NavigationMode, IPageBase& page) {
    if (auto* keys = AcceleratorDispatcher::Current())
        keys->RegisterAcceleratorKeyActivatedEventsObserver(
            page.PageScope().Context(), 110, [this](const QKeyEvent& event) {
                return event.type() == QEvent::KeyPress && !page_.IsPopupOpen() && HandleKeyDown(event);
            });
}

bool PreplayKeyboardControlFacet::HandleKeyDown(const QKeyEvent& event) {
    const auto isPressed = [&](Qt::KeyboardModifiers modifiers, Qt::Key key) {
        return event.key() == key && (event.modifiers() & ~Qt::KeypadModifier) == modifiers;
    };
    const auto begin = [](Async::Task<> work) {
        LogExceptionIfFaulted(std::move(work));
        return true;
    };
    constexpr auto plain = Qt::NoModifier, control = Qt::ControlModifier;
    constexpr auto controlShift = Qt::ControlModifier | Qt::ShiftModifier;

    if (isPressed(plain, Qt::Key_Delete) || isPressed(controlShift, Qt::Key_D))
        return begin(preplayControl_.DeleteAsync());
    if (isPressed(control, Qt::Key_Q)) return begin(preplayControl_.QueueAsync());
    if (isPressed(control, Qt::Key_R)) return begin(preplayControl_.ResumeAsync());
    if (isPressed(control, Qt::Key_T)) return begin(preplayControl_.PlayPrimaryExtraAsync());
    if (isPressed(control, Qt::Key_U)) return begin(preplayControl_.MarkAsWatchedAsync(false));
    if (isPressed(control, Qt::Key_W)) return begin(preplayControl_.MarkAsWatchedAsync(true));
    if (isPressed(controlShift, Qt::Key_P)) return begin(preplayControl_.ForceDirectPlayAsync());
    if (isPressed(plain, Qt::Key_P)) {
        TavuNet::Log("PreplayKeyboardControlFacet").Verbose("PlayPauseToggle pressed");
        LogExceptionIfFaulted(page_.ObeyAsync(PlayerOrder::TogglePlayPause(), {}));
    }
    return false;
}

}  // namespace Tavu
