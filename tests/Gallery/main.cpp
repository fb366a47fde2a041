#include "GalleryWindow.h"

#include <QGuiApplication>

int main(int argc, char** argv) {
    const QGuiApplication application(argc, argv);
    Async::Home::Declare();
    int status = 0;
    {
        const GalleryWindow gallery;
        status = QGuiApplication::exec();
    }
    Async::Home::Leave(std::chrono::seconds(5));
    return status;
}
