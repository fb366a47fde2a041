#pragma once

#include <App/Controls/Command.h>

namespace Tavu {

/// A menu over a page, at the button or tile that it belongs to (see `PageBase::OpenFlyout`). Main thread only.
class TavuMenuFlyout : public BindableBase {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("Made in C++")
    Q_PROPERTY(QObjectList commands READ ToObjects CONSTANT)
    Q_PROPERTY(QRectF place MEMBER place_ CONSTANT)

public:
    using Commands = std::vector<std::shared_ptr<Command>>;

    /// `place` is the rectangle of the button in the window, or a point of the tile.
    TavuMenuFlyout(Commands commands, const QRectF& place) : commands_(std::move(commands)), place_(place) {}

    const Commands& Lines() const { return commands_; }
    Q_INVOKABLE void Close() { emit closed(); }

signals:
    void closed();

private:
    QObjectList ToObjects() const {
        QObjectList objects;
        for (const auto& command : commands_) objects << command.get();
        return objects;
    }

    const Commands commands_;
    const QRectF place_;
};

}  // namespace Tavu
