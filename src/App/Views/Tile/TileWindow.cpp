#include "TileWindow.h"

#include <App/Window/ApplicationLook.h>

#include <QQuickWindow>

#include <stdexcept>

namespace Tavu {

TileWindow::TileWindow() {
    SetApplicationLook();
    engine_.addImportPath(":/qt/qml");
    engine_.setInitialProperties({{"tile", QVariant::fromValue(tile_.get())}});
    engine_.load(QUrl("qrc:/qt/qml/Tavu/App/Views/Tile/TileWindow.qml"));
    if (engine_.rootObjects().isEmpty()) throw std::runtime_error("The tile could not be made");
    tile_->Read();
}

QQuickWindow& TileWindow::Window() const { return *qobject_cast<QQuickWindow*>(engine_.rootObjects().constFirst()); }

}  // namespace Tavu
