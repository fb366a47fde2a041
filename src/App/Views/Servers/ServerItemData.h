#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Devices/TavuServer.h>

namespace Tavu {

/// A row of the servers page: a media server, and how it can be reached. Main thread only.
class ServerItemData : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString description READ Description NOTIFY propertiesChanged)
    Q_PROPERTY(bool isActive READ IsActive NOTIFY propertiesChanged)

public:
    using Server = std::shared_ptr<TavuNet::TavuServer>;

    explicit ServerItemData(Server server) : server_(std::move(server)) {}

    const Server& Shown() const { return server_; }
    void Update(Server server) { server_ = std::move(server); }

    QString Title() const;
    /// "Available, secure, owned, 3.2.0.14, 3 connections, LAN"
    QString Subtitle() const;
    /// The address in use, or why the server cannot be used.
    QString Description() const;
    /// The primary server.
    bool IsActive() const;

private:
    Server server_;
};

}  // namespace Tavu
