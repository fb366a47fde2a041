// The yardstick for Tavu's start and for its idle window: little more than Qt Quick needs to show something. It runs
// until it is ended.
//
//     SmallWindow             idles after its start
//     SmallWindow ticking     wakes up five times a second
#include <QGuiApplication>
#include <QQuickView>

int main(int argc, char** argv) {
    const QGuiApplication application(argc, argv);
    QQuickView view(QUrl("qrc:/qt/qml/Small/SmallWindow.qml"));
    view.setResizeMode(QQuickView::SizeRootObjectToView);
    view.resize(1280, 720);
    view.show();
    return QGuiApplication::exec();
}
