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

/// Dispatches keyboard shortcuts that work wherever the focus is on a page. Offers each key to its observers before the
/// focused control sees it, the lowest priority first, until one takes it. Offers none while the focus is in a text
/// field, an open list or a popup, except for the media keys, and in a text field those that lead back and forward.
class AcceleratorDispatcher : public QObject, public Platform::ProcessWide<AcceleratorDispatcher> {
public:
    /// Called for key presses and releases; returns true when it took the key.
    using Observer = std::function<bool(const QKeyEvent&)>;

    explicit AcceleratorDispatcher(QQuickWindow& window);

    /// Calls `observer` until `context` is destroyed. The current page has priority 10, the keys of players 100, those
    /// of items 110.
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
