#pragma once

#include <Async/Scope.h>
#include <Core/Application/ApplicationBehavior.h>

#include <QPointer>
#include <QVariantMap>
#include <QWindow>

namespace Tavu {

class Preferences;

/// How a window opens: with this size, as far as the screen has room for it, or filling the screen.
struct WindowPlacement {
    QSize size{1440, 900};
    QWindow::Visibility visibility = QWindow::Windowed;

    /// The placement that the last run has stored.
    static WindowPlacement Remembered(const Preferences& preferences);
    /// The placement as initial properties for a new window.
    QVariantMap Properties() const;
};

/// Remembers for the next start how large the window is, and whether it fills the screen.
class KeepWindowPlacementApplicationBehavior : public ApplicationBehavior, public Async::Object {
public:
    KeepWindowPlacementApplicationBehavior(QWindow& window, Preferences& preferences, Async::Clock& clock);

private:
    Async::Task<> RememberLaterAsync(std::stop_token token);
    void Remember();

    const QPointer<QWindow> window_;
    Preferences& preferences_;
    Async::Clock& clock_;
    Async::Latest rest_{Token()};
};

}  // namespace Tavu
