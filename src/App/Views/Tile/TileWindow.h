#pragma once

#include "TileDataSource.h"

#include <QQmlApplicationEngine>

class QQuickWindow;

namespace Tavu {

/// The live tile as a small window on the desktop, in a process of its own: Tavu need not run. Main thread only.
class TileWindow {
public:
    TileWindow();

    QQuickWindow& Window() const;

private:
    const std::shared_ptr<TileDataSource> tile_ = Async::Make<TileDataSource>();
    QQmlApplicationEngine engine_;
};

}  // namespace Tavu
