#include "MusicPages.h"

#include <QKeyEvent>

namespace Tavu {

bool IsPlayAllKey(const QKeyEvent& event) {
    return event.type() == QEvent::KeyPress && event.key() == Qt::Key_P && event.modifiers() == Qt::ControlModifier;
}

}  // namespace Tavu
