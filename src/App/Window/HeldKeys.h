#pragma once

#include <QObject>

class QWindow;

namespace Tavu {

/// Sees to it that `isAutoRepeat` is true for all that comes from a key that is held down. Under X11 each repetition is
/// a release and a press, and Qt takes them for new ones whenever it looks before the second has arrived.
class HeldKeys : public QObject {
public:
    explicit HeldKeys(QWindow& window);

protected:
    bool eventFilter(QObject* window, QEvent* event) override;

private:
    quint32 releasedKey_ = 0;
    quint64 releaseTime_ = 0;
};

}  // namespace Tavu
