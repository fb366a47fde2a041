#include "ApplicationLook.h"

#include <QFont>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QIcon>

namespace Tavu {

void SetApplicationLook(const std::function<void()>& betweenFonts) {
    QFont font;
    font.setFamilies({"Manrope", "Noto Sans", "DejaVu Sans"});  // the second for scripts that the first lacks
    QGuiApplication::setFont(font);
    // To find those of the first pages takes a while. Later somebody would wait for it.
    for (const auto& [pixels, weight] :
         {std::pair(16, QFont::Medium), {14, QFont::Medium}, {14, QFont::Bold}, {20, QFont::Bold}}) {
        font.setPixelSize(pixels);
        font.setWeight(weight);
        QFontMetrics(font).height();
        betweenFonts();
    }
    QGuiApplication::setWindowIcon(QIcon(QPixmap(":/qt/qml/Tavu/App/Window/tavu.svg")));
}

}  // namespace Tavu
