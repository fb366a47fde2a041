#pragma once

#include "Scrolling.h"
#include "SecondPress.h"

#include <Foundation/Metrics/TavuMetricsUserInteractionMode.h>
#include <Platform/Process/ProcessWide.h>

#include <QtQml/qqmlregistration.h>
#include <QObject>

#include <chrono>
#include <optional>

class QKeyEvent;
class QQuickItem;
class QSinglePointEvent;

namespace Tavu {

/// Whether people use the keyboard or the pointer at the moment: the focus ring shows only for the keyboard.
class InputMode : public QObject, public Platform::ProcessWide<InputMode> {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(bool keyboardInUse READ KeyboardInUse NOTIFY keyboardInUseChanged)
    Q_PROPERTY(bool isPointerResting READ IsPointerResting NOTIFY isPointerRestingChanged)

public:
    InputMode();

    bool KeyboardInUse() const { return keyboardInUse_; }
    /// The pointer has not been used since the last key press. A menu that a key opens below it ignores it until then.
    bool IsPointerResting() const { return isPointerResting_; }
    /// Call this when a page or popup moves the focus by itself: people with a remote control then see the focus ring
    /// before they press a key.
    Q_INVOKABLE void ShowFocusForRemoteControl();
    /// Whether the focus ring was hidden until the present key press. A key that changes or removes the focused item
    /// does nothing then: the user cannot have meant an item that was not marked.
    Q_INVOKABLE bool HasJustShownFocus() const { return hasJustShownFocus_; }

    /// Call this when a press has opened or closed something that behaves like a popup but is none: see `SecondPress`.
    Q_INVOKABLE void TakeSecondPress() { secondPress_.TakeNext(); }
    /// Call this when a popup closes by itself: see `SecondPress`.
    void TakeLateKey() { secondPress_.TakeLateKey(); }

    /// The input device that the user used last; `Unknown` when that was more than a second ago.
    static TavuMetricsUserInteractionMode LastInteraction();
    /// Whether there was a key press, a click, a touch or a turn of the wheel within the last half minute.
    static bool IsUserPresent();

    /// Gives the focus back to the item that had it before a popup or, when that item is hidden now, to the focus scope
    /// around it.
    Q_INVOKABLE void ReturnFocus(QQuickItem* before);
    /// Gives the focus of a control that is hidden or disabled now to the nearest one before or after it.
    Q_INVOKABLE static void PassFocusOn(QQuickItem* from);
    /// For an arrow key that leads into another part of the window: see `FocusItemInSight`.
    Q_INVOKABLE static void EnterPart(QQuickItem* part) { FocusItemInSight(*part); }

signals:
    void keyboardInUseChanged();
    void isPointerRestingChanged();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    static bool LeavesDisabledControl(QObject& receiver, const QKeyEvent& event);
    static bool LeavesMenu(const QObject& receiver, const QSinglePointEvent& event);
    static void CloseMenusOnWayHome(const QObject& receiver, const QKeyEvent& event);
    void SetKeyboardInUse(bool inUse);
    void SetPointerResting(bool isResting);

    bool keyboardInUse_ = false;
    bool isPointerResting_ = false;
    bool hasJustShownFocus_ = false;
    SecondPress secondPress_;
    TavuMetricsUserInteractionMode lastInteraction_ = TavuMetricsUserInteractionMode::Unknown;
    std::chrono::milliseconds lastInteractionTime_{};     ///< by the clock's `Uptime`
    std::optional<std::chrono::milliseconds> lastInput_;  ///< the same, for the wheel, too
};

}  // namespace Tavu
