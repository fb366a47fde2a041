#pragma once

#include <QDBusConnection>
#include <QDBusVirtualObject>

namespace Evening {

/// A fake NetworkManager, since a test machine may have none. It reports an internet connection by cable until
/// `Disconnect`.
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
