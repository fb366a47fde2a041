#include "TileWindow.h"

#include <App/Window/ApplicationLook.h>
#include <App/Window/ShaderCache.h>

#include <QGuiApplication>
#include <QQuickWindow>
#include <QScreen>

#include <stdexcept>

namespace Tavu {

TileWindow::TileWindow() {
    SetApplicationFont();
    SetApplicationIcon();
    DisableMnemonics();
    engine_.addImportPath(":/qt/qml");
    // QML knows only the area of all screens together, whose corner may be on none of them.
    const QRectF place = QGuiApplication::primaryScreen()->availableGeometry();
    engine_.setInitialProperties({{"tile", QVariant::fromValue(tile_.get())}, {"place", place}});
    engine_.load(QUrl("qrc:/qt/qml/Tavu/App/Views/Tile/TileWindow.qml"));
    if (engine_.rootObjects().isEmpty()) throw std::runtime_error("The tile could not be made");
    ReserveShaderList(Window());
    tile_->Read();
}

QQuickWindow& TileWindow::Window() const { return *qobject_cast<QQuickWindow*>(engine_.rootObjects().constFirst()); }

}  // namespace Tavu
