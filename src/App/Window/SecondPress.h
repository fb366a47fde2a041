#pragma once

#include <QList>
#include <QPointF>
#include <QPointer>

class QPointerEvent;
class QPointingDevice;
class QQuickItem;

namespace Tavu {

/// Whoever clicks twice where one click is enough does not mean what the first one has opened: the second press would
/// close it at once, or press a button in it that nobody has read yet. Nor does he mean what came to light when the
/// first one chose something in a menu or panel, or closed it by falling beside it, or when what he pressed has gone.
class SecondPress {
public:
    /// Whether nobody else may hear of `event`, which a window was sent.
    bool Takes(const QObject& window, const QPointerEvent& event);
    /// The press of this moment has opened or closed something that is no popup.
    void TakeNext() { isNextTaken_ = true; }

private:
    bool IsRepeated(const QPointerEvent& event) const;

    const QPointingDevice* device_ = nullptr;
    QPointF place_;
    qint64 time_ = 0;
    QList<QQuickItem*> before_;              ///< the popups before the first of these presses; maybe gone since
    QList<QPointer<QQuickItem>> addressed_;  ///< those of them that it was for, and what it pressed
    bool isNextTaken_ = false;
    bool isTaken_ = false;
};

}  // namespace Tavu
