#include "HeldKeys.h"

#include <QCoreApplication>
#include <QKeyEvent>
#include <QWindow>

namespace Tavu {

HeldKeys::HeldKeys(QWindow& window) { window.installEventFilter(this); }

bool HeldKeys::eventFilter(QObject* window, QEvent* event) {
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return false;
    const auto& key = static_cast<const QKeyEvent&>(*event);
    if (event->type() == QEvent::KeyRelease) {
        releasedKey_ = key.nativeScanCode();
        releaseTime_ = key.timestamp();
        return false;
    }
    // Key events that a screen reader passes on have no timestamp.
    const bool isNew = !key.timestamp() || key.nativeScanCode() != releasedKey_ || key.timestamp() != releaseTime_;
    if (isNew || key.isAutoRepeat() || !key.nativeScanCode()) return false;
    QKeyEvent repetition(key.type(), key.key(), key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(),
                         key.nativeModifiers(), key.text(), true, quint16(key.count()), key.device());
    repetition.setTimestamp(key.timestamp());
    QCoreApplication::sendEvent(window, &repetition);
    event->setAccepted(repetition.isAccepted());
    return true;
}

}  // namespace Tavu
