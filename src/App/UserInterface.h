#pragma once

#include <QQmlApplicationEngine>

class QQuickWindow;

namespace Tavu {

/// The visible side of the application: fonts, pictures and the window, shown as soon as this is made. Main thread.
class UserInterface {
public:
    UserInterface();

    QQuickWindow& Window() const { return *window_; }

private:
    QQmlApplicationEngine engine_;
    QQuickWindow* window_ = nullptr;
};

}  // namespace Tavu
