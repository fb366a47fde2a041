#pragma once

#include <Async/Task.h>

#include <QVariantMap>

namespace Platform {

/// Where the desktop's portal answers on the session bus.
inline const QString PortalService = QStringLiteral("org.freedesktop.portal.Desktop");
inline const QString PortalPath = QStringLiteral("/org/freedesktop/portal/desktop");

/// A question that the desktop's portal puts to the user, such as "Which program?".
struct PortalQuestion {
    QString interface;  ///< without "org.freedesktop.portal."
    QString method;
    QVariantList arguments;  ///< between the parent window and the options
    QVariantMap options;
};

/// Ends when the user has answered, whatever the answer. False when the desktop cannot ask the user. Main thread.
Async::Task<bool> AskPortalAsync(PortalQuestion question, std::stop_token token);

/// For desktops without a portal: runs one of the commands that lead to the user's own programs, such as "xdg-open".
/// False when it is missing or fails. The command may run for as long as that program is open, so it counts as
/// successful after a minute. Main thread.
Async::Task<bool> RunDesktopCommandAsync(QString name, QStringList arguments, std::stop_token token);

}  // namespace Platform
