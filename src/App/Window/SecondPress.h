#pragma once

#include <QObjectList>
#include <QPointF>

class QPointerEvent;
class QPointingDevice;

namespace Tavu {

/// Whoever clicks twice where one click is enough does not mean what the first one has opened: the second press would
/// close it at once, or press a button in it that nobody has read yet.
class SecondPress {
public:
    /// Whether nobody else may hear of `event`, which a window was sent.
    bool Takes(const QObject& window, const QPointerEvent& event);

private:
    bool IsRepeated(const QPointerEvent& event) const;

    const QPointingDevice* device_ = nullptr;
    QPointF place_;
    qint64 time_ = 0;
    QObjectList open_;  ///< the popups before the first of these presses; maybe gone since
    bool isTaken_ = false;
};

}  // namespace Tavu
