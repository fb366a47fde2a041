#include "AcceleratorDispatcher.h"

#include "Shortcuts.h"

#include <QKeyEvent>
#include <QQuickWindow>

#include <algorithm>

namespace Tavu {

AcceleratorDispatcher::AcceleratorDispatcher(QQuickWindow& window) : window_(window) {
    window.installEventFilter(this);
}

void AcceleratorDispatcher::RegisterAcceleratorKeyActivatedEventsObserver(QObject* context, int priority,
                                                                          Observer observer) {
    std::erase_if(observers_, [](const auto& entry) { return !entry.second.context; });
    observers_.emplace(priority, Entry{context, std::move(observer)});
}

bool AcceleratorDispatcher::eventFilter(QObject*, QEvent* event) {
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return false;
    const int key = static_cast<QKeyEvent*>(event)->key();
    const bool isMediaKey = key >= Qt::Key_MediaPlay && key <= Qt::Key_MediaTogglePlayPause;  // no control uses these
    if (!isMediaKey && !IsIntendedAsShortcut(window_.activeFocusItem())) return false;
    const auto observers = observers_;  // a copy: a key may open another page, which registers observers
    return std::ranges::any_of(observers, [event](const auto& entry) {
        return entry.second.context && entry.second.observer(static_cast<QKeyEvent&>(*event));
    });
}

}  // namespace Tavu
