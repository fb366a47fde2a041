#pragma once

#include <QObject>

class QWindow;

namespace Tavu {

/// Makes sure that `isAutoRepeat` is true for each repeated press of a key that is held down. Under X11 a repetition is
/// a release followed by a press, and Qt reports both as new ones whenever it reads the release before the press has
/// arrived.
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
