#pragma once

#include <QDBusConnection>
#include <QDBusVirtualObject>

namespace Evening {

/// The desktop's network service, for a machine that may have none: a cable leads to the internet, until it is pulled.
class Network : public QDBusVirtualObject {
public:
    explicit Network(const QString& bus);

    void Disconnect();

    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override;

private:
    QDBusConnection bus_;
    uint connectivity_;
};

}  // namespace Evening
