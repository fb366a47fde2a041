#include "ApplicationLook.h"

#include <QFont>
#include <QGuiApplication>
#include <QIcon>

namespace Tavu {

void SetApplicationLook() {
    QFont font;
    font.setFamilies({"Manrope", "Noto Sans", "DejaVu Sans"});  // the second for scripts that the first lacks
    QGuiApplication::setFont(font);
    QGuiApplication::setWindowIcon(QIcon(QPixmap(":/qt/qml/Tavu/App/Window/tavu.svg")));
}

}  // namespace Tavu
