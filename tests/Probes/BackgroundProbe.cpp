// tavu-background   starts as a background task does, prints the settings, account and servers it restores, and ends
#include <Foundation/Process.h>

#include <QCoreApplication>

#include <cstdio>

namespace {

Async::Task<> TellAsync(Tavu::Process* process) {
    co_await process->RestoreAsync();
    const TavuNet::MyTavuAccount& account = process->serverManager->MyTavuAccount();
    std::printf("SubtitleSize=%s\n", qPrintable(process->preferences->SubtitleSize.ToString()));
    std::printf("user=%s%s\n", qPrintable(account.userName), account.isLocked ? " (locked)" : "");
    for (const auto& server : process->serverManager->AllServers())
        std::printf("server=%s%s\n", server->IsSelf() ? "this device" : qPrintable(server->id),
                    server == process->serverManager->PrimaryServer() ? " (primary)" : "");
    QCoreApplication::quit();
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    Tavu::Process process(Tavu::ProcessRole::Background, TavuNet::LogIdentifier::CameraUploadBackgroundTask);
    const auto begin = [&process] { static_cast<void>(TellAsync(&process)); };
    QMetaObject::invokeMethod(qApp, begin, Qt::QueuedConnection);
    QCoreApplication::exec();
    return process.End().empty() ? 0 : 1;
}
