#pragma once

#include <QObject>

namespace Tavu {

/// Screen readers press buttons as people do. Qt 6.4 offers them to press its buttons, and then nothing happens.
class ScreenReaderPresses : public QObject {
    Q_OBJECT
public:
    /// From now on.
    static void Follow();

private:
    Q_SLOT void OnPress();
};

}  // namespace Tavu
