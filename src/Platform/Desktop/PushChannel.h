#pragma once

#include <Async/Task.h>

#include <QObject>
#include <QUrl>

namespace Platform {

/// Takes news from servers in while this device is not connected to them, as the services of other systems do. A Linux
/// desktop has none, so nothing ever comes here. Made with `Async::Make`; main thread.
class PushChannel : public QObject, public Async::Object {
    Q_OBJECT
public:
    /// The address that servers send to. Fails with a std::runtime_error without such a service.
    virtual Async::Task<QUrl> CreateAsync();

signals:
    /// `launch` is where a notification would lead the user: "action=syncItemCompleted". Empty for news of other kinds.
    void received(const QString& launch);
};

}  // namespace Platform
