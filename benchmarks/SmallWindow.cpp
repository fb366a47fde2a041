// The yardstick for how Tavu starts and rests: hardly more than Qt Quick itself takes to show something. It says when
// that was, and stays until it is ended.
//
//     SmallWindow             does nothing any more
//     SmallWindow ticking     five times a second it wakes up
#include <Platform/Process/Process.h>

#include <QGuiApplication>
#include <QQuickView>

#include <cstdio>

int main(int argc, char** argv) {
    const QGuiApplication application(argc, argv);
    QQuickView view(QUrl("qrc:/qt/qml/Small/SmallWindow.qml"));
    view.setResizeMode(QQuickView::SizeRootObjectToView);
    view.resize(1280, 720);
    const auto say = [] {
        std::printf("window shown after %lld ms\n", static_cast<long long>(Platform::TimeSinceStart().count()));
        std::fflush(stdout);
    };
    QObject::connect(&view, &QQuickWindow::frameSwapped, qApp, say, Qt::SingleShotConnection);
    view.show();
    return QGuiApplication::exec();
}
