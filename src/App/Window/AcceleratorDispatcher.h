#pragma once

#include <Platform/Process/ProcessWide.h>

#include <QObject>
#include <QPointer>

#include <functional>
#include <map>

class QEvent;
class QKeyEvent;
class QQuickWindow;

namespace Tavu {

/// For keys that mean the same wherever the keyboard is on a page. It offers each to its observers before the focused
/// control sees it, the lowest priority first, until one takes it. Where people type or choose, it offers none.
class AcceleratorDispatcher : public QObject, public Platform::ProcessWide<AcceleratorDispatcher> {
public:
    /// Gets presses and releases; true when it took the key.
    using Observer = std::function<bool(const QKeyEvent&)>;

    explicit AcceleratorDispatcher(QQuickWindow& window);

    /// Until `context` goes. The page on show has priority 10, the keys of players 100, those of items 110.
    void RegisterAcceleratorKeyActivatedEventsObserver(QObject* context, int priority, Observer observer);

protected:
    bool eventFilter(QObject* window, QEvent* event) override;

private:
    struct Entry {
        QPointer<QObject> context;
        Observer observer;
    };

    QQuickWindow& window_;
    std::multimap<int, Entry> observers_;
};

}  // namespace Tavu
