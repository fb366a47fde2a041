#pragma once

#include <App/Binding/BindableBase.h>
#include <Async/Scope.h>
#include <Platform/Desktop/Tile.h>

#include <QFileSystemWatcher>
#include <QVariantList>

namespace Tavu {

/// The notifications on the live tile. Follows their changes on the disk.
class TileDataSource : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("The tile's window has one")
    Q_PROPERTY(QVariantList notifications READ Notifications NOTIFY notificationsChanged)

public:
    TileDataSource();
    /// Reads the notifications now, and again whenever they change.
    void Read();

    /// The newest first, each with a "title" and a "picture".
    QVariantList Notifications() const;
    Q_INVOKABLE void OpenTavu() const;

signals:
    void notificationsChanged();

private:
    Async::Task<> ReadAsync(std::stop_token token);

    QFileSystemWatcher folders_;
    Async::Latest reading_{Token()};
    std::vector<Platform::TileNotification> notifications_;
};

}  // namespace Tavu
