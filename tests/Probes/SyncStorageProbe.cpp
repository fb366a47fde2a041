// tavu-sync-storage          finishes an interrupted move of the synced files, and prints their folder
// tavu-sync-storage FOLDER   moves them there
#include <Foundation/Process.h>
#include <Foundation/Sync/SyncStorage.h>

#include <QCoreApplication>

#include <cstdio>

namespace {

Async::Task<> MoveAsync(Tavu::Process* process, QString folder) {
    co_await process->RestoreAsync();
    Tavu::SyncStorage& storage = *process->syncStorage;
    co_await storage.InitializeAsync();
    if (const auto interrupted = storage.InterruptedMove()) co_await storage.MoveSyncStorageFolderAsync(*interrupted);
    if (!folder.isEmpty())
        std::printf("outcome=%d\n", static_cast<int>(co_await storage.MoveSyncStorageFolderAsync(folder)));
    std::printf("%s\n", qPrintable(storage.BaseFolder()));
    QCoreApplication::quit();
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    Tavu::Process process(Tavu::ProcessRole::Background, TavuNet::LogIdentifier::CameraUploadBackgroundTask);
    const auto begin = [&process] { static_cast<void>(MoveAsync(&process, QCoreApplication::arguments().value(1))); };
    QMetaObject::invokeMethod(qApp, begin, Qt::QueuedConnection);
    QCoreApplication::exec();
    return process.End().empty() ? 0 : 1;
}
