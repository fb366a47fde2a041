#pragma once

#include <App/Binding/BindableBase.h>
#include <Net/Devices/TavuConnection.h>

namespace Tavu {

/// A row of the page of one server: a connection to it. Main thread only.
class ConnectionItemData : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QString title READ Title NOTIFY propertiesChanged)
    Q_PROPERTY(QString subtitle READ Subtitle NOTIFY propertiesChanged)
    Q_PROPERTY(QString description READ Description NOTIFY propertiesChanged)
    Q_PROPERTY(bool isActive READ IsActive NOTIFY propertiesChanged)

public:
    using Connection = std::shared_ptr<TavuNet::TavuConnection>;

    explicit ConnectionItemData(Connection connection) : connection_(std::move(connection)) {}

    const Connection& Shown() const { return connection_; }

    QString Title() const;
    /// "Available, secure, owned, local"
    QString Subtitle() const;
    QString Description() const { return IsActive() ? tr("Active") : QString(); }
    /// Whether requests use this connection.
    bool IsActive() const { return connection_->IsActiveConnection(); }

private:
    const Connection connection_;
};

}  // namespace Tavu
