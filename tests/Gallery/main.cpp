#include <App/UserInterface.h>

#include <QGuiApplication>

int main(int argc, char** argv) {
    QGuiApplication application(argc, argv);
    const Tavu::UserInterface gallery(QUrl("qrc:/qt/qml/Gallery/Gallery.qml"));
    return QGuiApplication::exec();
}
