// tavu-network-logging   switches network logging on for the signed-in user, and prints when it ends
//
// Any standard input, or its end, signs the user out. Sign in with `tavu-account` before.
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Process.h>
#include <Foundation/Tracing/PapertrailManager.h>
#include <Net/Account/MyTavuSession.h>

#include <QCoreApplication>
#include <QSocketNotifier>
#include <QTime>

#include <cstdio>

#include <unistd.h>

namespace {

Async::Task<> RunAsync(Tavu::Process* process) {
    co_await process->RestoreAsync();
    Tavu::PapertrailManager& logging = *process->networkLogging;
    QObject::connect(&logging, &Tavu::PapertrailManager::valueChanged, [](bool isOn) {
        std::printf("%s %s\n", qPrintable(QTime::currentTime().toString()), isOn ? "on" : "off");
        std::fflush(stdout);
        if (!isOn) QCoreApplication::quit();
    });
    process->preferences->LogFileTraceLevel.Set(TavuNet::TavuEventLevel::Verbose);
    logging.SetValue(true);
    const auto signOut = [process] { process->serverManager->Session().SignOutMyTavu(); };
    auto* input = new QSocketNotifier(STDIN_FILENO, QSocketNotifier::Read, &logging);
    QObject::connect(input, &QSocketNotifier::activated, &logging, signOut, Qt::SingleShotConnection);
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    Tavu::Process process(Tavu::ProcessRole::Background, TavuNet::LogIdentifier::CameraUploadBackgroundTask);
    const auto begin = [&process] { static_cast<void>(RunAsync(&process)); };
    QMetaObject::invokeMethod(qApp, begin, Qt::QueuedConnection);
    return QCoreApplication::exec();
}
