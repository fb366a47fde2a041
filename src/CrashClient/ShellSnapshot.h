#pragma once

#include <QList>
#include <QSizeF>
#include <QString>

#include <functional>

namespace CrashClient {

/// What the window shows at the moment of a report, in copies.
struct ShellSnapshot {
    struct BackStackEntry {
        QString page;
        QString parameter;  ///< as a short text
    };

    QString sourcePage;
    QList<BackStackEntry> backStack;  ///< the oldest first
    QSizeF windowSize;
    bool isFullScreen = false;
};

/// Set by the shell as long as there is a window. Called on the main thread only.
inline std::function<ShellSnapshot()> takeShellSnapshot;

}  // namespace CrashClient
