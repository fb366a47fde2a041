#pragma once

#include <Async/Task.h>

#include <QObject>
#include <QUrl>

namespace Platform {

/// Receives push notifications from servers while this device is not connected to them, as the services of other
/// systems do. A Linux desktop has none, so nothing is ever received. Made with `Async::Make`; main thread.
class PushChannel : public QObject, public Async::Object {
    Q_OBJECT
public:
    /// The address to which servers send notifications. Fails with a std::runtime_error without such a service.
    virtual Async::Task<QUrl> CreateAsync();

signals:
    /// `launch` is the link that a notification would open: "action=syncItemCompleted". Empty for messages of other
    /// kinds.
    void received(const QString& launch);
};

}  // namespace Platform
