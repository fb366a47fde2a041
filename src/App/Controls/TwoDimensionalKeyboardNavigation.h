#pragma once

#include <QtQml/qqmlregistration.h>
#include <QObject>

class QQuickItem;

namespace Tavu {

/// Where an arrow key leads that no control and no list has used: to what is nearest in its direction. Tiles count one
/// by one, other things when Tab stops at them.
class TwoDimensionalKeyboardNavigation : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    /// Moves the focus within `area`, where it is already, or into it, to something that can be seen there. False when
    /// there is nothing further.
    Q_INVOKABLE static bool Move(QQuickItem* area, int key);
};

}  // namespace Tavu
