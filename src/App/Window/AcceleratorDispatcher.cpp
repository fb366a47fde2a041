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
    const auto& key = static_cast<QKeyEvent&>(*event);
    const bool isMediaKey = key.key() >= Qt::Key_MediaPlay && key.key() <= Qt::Key_MediaTogglePlayPause;
    if (!isMediaKey && !IsIntendedAsShortcut(key, window_.activeFocusItem())) return false;
    const auto observers = observers_;  // a copy: a key may open another page, which registers observers
    return std::ranges::any_of(
        observers, [&key](const auto& entry) { return entry.second.context && entry.second.observer(key); });
}

}  // namespace Tavu
