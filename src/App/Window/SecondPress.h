#pragma once

#include <QList>
#include <QPointF>
#include <QPointer>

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
    /// Call this when a press has opened or closed something that is no popup, so that a second press is swallowed,
    /// too.
    void TakeNext() { isNextTaken_ = true; }

private:
    bool IsRepeated(const QPointerEvent& event) const;

    const QPointingDevice* device_ = nullptr;
    QPointF place_;
    qint64 time_ = 0;
    QList<QQuickItem*> before_;              ///< open popups before the first press; maybe destroyed since
    QList<QPointer<QQuickItem>> addressed_;  ///< popups that the first press was for, and the pressed item
    bool isNextTaken_ = false;
    bool isTaken_ = false;
};

}  // namespace Tavu
