#pragma once

#include "FriendlyTexts.h"

#include <QtQml/qqmlregistration.h>
#include <QObject>

namespace Tavu {

/// Texts for values that only a view knows, such as the position under the pointer on a time line. All others come from
/// the objects that views show.
class Texts : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON

public:
    /// "42:07", "25:00:00".
    Q_INVOKABLE static QString runtime(double milliseconds) {
        return ToRuntimeString(std::chrono::milliseconds(qRound64(milliseconds)));
    }
    /// A status like "awaiting transfer" at the beginning of a line.
    Q_INVOKABLE static QString capitalised(const QString& text) { return text.left(1).toUpper() + text.mid(1); }
};

}  // namespace Tavu
