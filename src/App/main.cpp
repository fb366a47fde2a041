#include "UserInterface.h"

#include <Async/Home.h>
#include <Platform/Process.h>

#include <QGuiApplication>

int main(int argc, char** argv) {
    QGuiApplication application(argc, argv);
    application.setApplicationName("tavu");
    application.setApplicationDisplayName("Tavu");
    Platform::QuitOnTerminationSignals();
    Async::Home::Declare();

    Tavu::UserInterface userInterface;
    return QGuiApplication::exec();
}
