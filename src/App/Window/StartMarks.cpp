#include "StartMarks.h"

#include <Net/Tracing/TavuTrace.h>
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
    WhenShown([what] {
        TavuNet::TavuTrace::Info("[{0}] - {1} shown after {2} ms", "main", what, Platform::TimeSinceStart().count());
    });
}

}  // namespace Tavu
