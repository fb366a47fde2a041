#pragma once

#include <QtQml/qqmlregistration.h>
#include <QObject>

class QQuickItem;

namespace Tavu {

/// Moves the focus for an arrow key that no control and no list has used: to the nearest item in its direction.
/// Candidates are all tiles, and every other item at which Tab stops.
class TwoDimensionalKeyboardNavigation : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    /// Moves the focus within `area` or, from elsewhere, to an item in sight in `area`. False when there is none in
    /// this direction.
    Q_INVOKABLE static bool Move(QQuickItem* area, int key);
};

}  // namespace Tavu
