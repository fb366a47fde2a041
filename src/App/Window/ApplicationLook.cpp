#include "ApplicationLook.h"

#include <QFont>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QIcon>
#include <QThreadPool>

namespace Tavu {

void SetApplicationFont() {
    QFont font;
    font.setFamilies({"Manrope", "Noto Sans", "DejaVu Sans"});  // the second for scripts that the first lacks
    QGuiApplication::setFont(font);
    QThreadPool::globalInstance()->start([font] { QFontMetrics(font).height(); });
}

void SetApplicationIcon() { QGuiApplication::setWindowIcon(QIcon(QPixmap(":/qt/qml/Tavu/App/Window/tavu.svg"))); }

}  // namespace Tavu
