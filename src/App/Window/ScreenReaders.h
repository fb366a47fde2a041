#pragma once

#include <QObject>

namespace Tavu {

/// What Qt 6.4 keeps from screen readers: they press buttons as people do, where nothing would happen, and hear which
/// line of a menu or a list is the chosen one. Costs nothing while there is none.
class ScreenReaders : public QObject {
    Q_OBJECT
public:
    /// From now on.
    static void Follow();

private:
    Q_SLOT void OnPress();
    Q_SLOT void OnChoice();
    Q_SLOT void OnTimeMoved();
};

}  // namespace Tavu
