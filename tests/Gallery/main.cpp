#include "GalleryWindow.h"

#include <QGuiApplication>

int main(int argc, char** argv) {
    const QGuiApplication application(argc, argv);
    const GalleryWindow gallery;
    return QGuiApplication::exec();
}
