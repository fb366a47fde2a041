#include "ApplicationLook.h"

#include <QFont>
#include <QFontMetrics>
#include <QGuiApplication>
#include <QIcon>
#include <QImageReader>
#include <QThreadPool>

void Q_GUI_EXPORT qt_set_sequence_auto_mnemonic(bool isEnabled);  // public, but in no header of Qt

namespace Tavu {

namespace {

/// Qt warns about each family that lacks a script, such as Devanagari, although it then finds a font that has it.
void HideFontWarnings() {
    static QtMessageHandler usualHandler = nullptr;
    if (usualHandler) return;
    usualHandler = qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& text) {
        if (!text.contains("OpenType support missing for")) usualHandler(type, context, text);
    });
}

}  // namespace

void SetApplicationFont() {
    HideFontWarnings();
    QFont font;
    font.setFamilies({"Manrope", "Noto Sans", "DejaVu Sans"});  // the second for scripts that the first lacks
    // A size and weight that the first page uses: Qt looks up the application's font for any text, and each different
    // font takes a millisecond.
    font.setPixelSize(14);
    font.setWeight(QFont::Medium);
    QGuiApplication::setFont(font);
    // Qt loads the list of fonts and the plugins for image formats once, on first use. Have that done before the first
    // page needs them.
    QThreadPool::globalInstance()->start([font] {
        QFontMetrics(font).height();
        QImageReader::supportedImageFormats();
    });
}

void DisableMnemonics() { qt_set_sequence_auto_mnemonic(false); }

void SetApplicationIcon() { QGuiApplication::setWindowIcon(QIcon(QPixmap(":/qt/qml/Tavu/App/Window/tavu.svg"))); }

}  // namespace Tavu
