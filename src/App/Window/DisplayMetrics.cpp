#include "DisplayMetrics.h"

#include <Foundation/Display/DisplayInfoService.h>

#include <QScreen>
#include <QWindow>

namespace Tavu {

void TellScreen(const QScreen& screen, DisplayInfoService& display) {
    display.SetScreenResolution(QSizeF(screen.size()) * screen.devicePixelRatio());
    display.SetDensity(static_cast<float>(screen.logicalDotsPerInch()));
}

void FollowWindow(QWindow& window, DisplayInfoService& display) {
    const auto tell = [&window, &display] {
        TellScreen(*window.screen(), display);
        display.SetWindowSize(QSizeF(window.size()) * window.devicePixelRatio());
    };
    QObject::connect(&window, &QWindow::widthChanged, &window, tell);
    QObject::connect(&window, &QWindow::heightChanged, &window, tell);
    QObject::connect(&window, &QWindow::screenChanged, &window, tell);
    tell();
}

}  // namespace Tavu
