#include "StartMarks.h"

#include <Net/Tracing/TavuTrace.h>
#include <Platform/Process/Process.h>

#include <QGuiApplication>
#include <QQuickWindow>

#include <set>
#include <string>

namespace Tavu {

void LogWhenShown(const char* what) {
    static std::set<std::string> marks;
    if (!marks.insert(what).second) return;
    const auto log = [what] {
        TavuNet::TavuTrace::Info("[{0}] - {1} shown after {2} ms", "main", what, Platform::TimeSinceStart().count());
    };
    for (auto* window : QGuiApplication::topLevelWindows())
        if (auto* view = qobject_cast<QQuickWindow*>(window))
            QObject::connect(view, &QQuickWindow::frameSwapped, qApp, log, Qt::SingleShotConnection);
}

}  // namespace Tavu
