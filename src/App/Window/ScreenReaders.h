#pragma once

#include <QObject>

namespace Tavu {

/// Adds what Qt 6.4 lacks for screen readers: they can press every button, as the keyboard does, and learn which line
/// of a menu or list is the chosen one, and where `Accessible.focused` leads them. Costs nothing while no screen reader
/// runs.
class ScreenReaders : public QObject {
    Q_OBJECT
public:
    /// Call this once, before there is a window.
    static void Follow();

private:
    Q_SLOT void OnPress();
    Q_SLOT void OnChoice();
    Q_SLOT void OnFocus();
    Q_SLOT void OnTimeMoved();
};

}  // namespace Tavu
