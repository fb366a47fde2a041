#include "StartMarks.h"

#include <Net/Tracing/Log.h>
#include <Platform/Process/Process.h>

#include <QGuiApplication>
#include <QQuickWindow>

#include <set>
#include <string>

namespace Tavu {

void WhenShown(std::function<void()> act) {
    for (auto* window : QGuiApplication::topLevelWindows())
        if (auto* view = qobject_cast<QQuickWindow*>(window))
            QObject::connect(view, &QQuickWindow::frameSwapped, qApp, act, Qt::SingleShotConnection);
}

void LogWhenShown(const char* what) {
    static std::set<std::string> marks;
    if (!marks.insert(what).second) return;
    WhenShown(
        [what] { TavuNet::Log("main").Info("{0} shown after {1} ms", what, Platform::TimeSinceStart().count()); });
}

}  // namespace Tavu
