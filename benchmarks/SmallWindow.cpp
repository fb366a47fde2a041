// The yardstick for how Tavu starts and rests: hardly more than Qt Quick itself takes to show something. It stays
// until it is ended.
//
//     SmallWindow             does nothing any more
//     SmallWindow ticking     five times a second it wakes up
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
