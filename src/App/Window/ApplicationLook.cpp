#include "ApplicationLook.h"

#include <QFont>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QIcon>
#include <QImageReader>
#include <QThreadPool>

namespace Tavu {

void SetApplicationFont() {
    QFont font;
    font.setFamilies({"Manrope", "Noto Sans", "DejaVu Sans"});  // the second for scripts that the first lacks
    // One that the first page has: Qt looks up this font for any text, and each takes a millisecond.
    font.setPixelSize(14);
    font.setWeight(QFont::Medium);
    QGuiApplication::setFont(font);
    // What is read once for all fonts and all pictures is there when the first ones are wanted.
    QThreadPool::globalInstance()->start([font] {
        QFontMetrics(font).height();
        QImageReader::supportedImageFormats();
    });
}

void SetApplicationIcon() { QGuiApplication::setWindowIcon(QIcon(QPixmap(":/qt/qml/Tavu/App/Window/tavu.svg"))); }

}  // namespace Tavu
