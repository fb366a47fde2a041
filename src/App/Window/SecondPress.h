#pragma once

#include <QList>
#include <QPointF>
#include <QPointer>

#include <chrono>
#include <optional>

class QKeyEvent;
class QPointerEvent;
class QPointingDevice;
class QQuickItem;

namespace Tavu {

/// Swallows the second press of an unnecessary double click. When the first press has opened a popup, the second would
/// close it at once, or press a button in it that nobody has read yet. When the first press has closed a menu or panel,
/// by choosing something in it or by a press outside, or when the pressed item has disappeared, the second would hit
/// whatever was below.
class SecondPress {
public:
    /// Whether `event`, which was sent to `window`, is to be swallowed.
    bool Takes(const QObject& window, const QPointerEvent& event);
    /// The same for Enter or Space, pressed twice without another key or a click between. Only a popup that the first
    /// press has opened counts: after one has closed, the focus is back where the user had it. A menu does not, since
    /// people know its first entry, and choose it without looking.
    bool Takes(const QObject& window, const QKeyEvent& event);
    /// Call this when a press has opened or closed something that is no popup, so that a second press is swallowed,
    /// too.
    void TakeNext() { isNextTaken_ = true; }
    /// Call this when a popup closes by itself. Enter or Space may still have been meant for it, as after the last
    /// digit of a PIN, so for a moment the first of them is swallowed.
    void TakeLateKey();

private:
    bool IsRepeated(const QPointerEvent& event) const;
    bool HasNew(const QList<QQuickItem*>& popups) const;

    const QPointingDevice* device_ = nullptr;
    QPointF place_;
    qint64 time_ = 0;
    QList<QQuickItem*> before_;              ///< open popups before the first press; maybe destroyed since
    QList<QPointer<QQuickItem>> addressed_;  ///< popups that the first press was for, and the pressed item
    bool isNextTaken_ = false;
    bool isTaken_ = false;
    qint64 keyTime_ = 0;  ///< 0 after another key or a click. A screen reader's key events have no timestamp either.
    bool isKeyTaken_ = false;
    std::optional<std::chrono::milliseconds> closed_;  ///< when a popup closed by itself; none after the next press
};

}  // namespace Tavu
