// Switches on "Keep a log": benchmarks/run reads there when something was shown.
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>

#include <QCoreApplication>

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    Async::Home::Declare();
    const Tavu::EventManager events;
    auto preferences = Async::Make<Tavu::Preferences>(TavuNet::MediaResolution{1920, 1080});
    preferences->LogFileTraceLevel.Set(TavuNet::TavuEventLevel::Verbose);
    for (const auto saved = preferences->SavedAsync(); !saved.IsDone();) QCoreApplication::processEvents();
    preferences.reset();
    Async::Home::Leave(std::chrono::seconds(1));
}
