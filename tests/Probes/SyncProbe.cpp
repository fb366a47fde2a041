// tavu-sync ACCOUNT SERVER IDENTIFIER        downloads what Jane syncs to this device from the media server at SERVER
// tavu-sync ACCOUNT SERVER IDENTIFIER PATH   first adds the photos that the server lists at PATH to her sync items
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Process.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncOperationManager.h>
#include <Net/Account/MyTavuAccountClient.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Devices/TavuServer.h>

#include <QCoreApplication>

#include <cstdio>

using namespace TavuNet;
using namespace Tavu;

namespace {

Async::Task<> SyncAsync(Process* process, QStringList arguments) {
    co_await process->RestoreAsync();
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    const auto server = std::make_shared<TavuServer>(arguments[3]);
    server->name = "Attic";
    server->AddOrReplaceConnection(std::make_shared<TavuConnection>(QUrl(arguments[2])));
    process->serverManager->AddServer(server);
    const auto jane = co_await MyTavuAccountClient().LoginAsync("jane", "harbour");
    process->serverManager->SetMyTavuAccount(jane, AccountChange::Switched);
    co_await process->localDatabase.InitializeAsync();
    co_await process->syncLists->InitializeAsync();
    if (arguments.size() > 4) {
        TavuSyncItem photos;
        photos.title = "Photos";
        photos.metadataType = TavuSyncItemMetadataType::Photo;
        photos.serverId = server->id;
        photos.location = TavuSyncLocation::FromUri("library://photos/directory/" + EscapeDataString(arguments[4]));
        co_await process->syncLists->AddOrUpdateSyncItemAsync(photos);
    }

    const auto manager = Async::Make<SyncOperationManager>(*process->preferences, *process->serverManager,
                                                           *process->syncLists, *process->syncStorage);
    SyncOperationState end = SyncOperationState::Starting;
    QObject::connect(manager.get(), &SyncOperationManager::operationStarted, [&](const auto& run) {
        QObject::connect(run.get(), &SyncOperation::stateChanged, qApp, [&](auto, auto state) { end = state; });
    });
    manager->StartSync();
    co_await manager->Work();
    std::printf("%d\n", static_cast<int>(end));
    QCoreApplication::quit();
}

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    Process process(ProcessRole::Window, LogIdentifier::Tavu);
    const QStringList arguments = QCoreApplication::arguments();
    if (arguments.size() < 4) return 2;
    MyTavuHosts::Initialize({.accountServices = {arguments[1]}});
    QMetaObject::invokeMethod(qApp, [&] { static_cast<void>(SyncAsync(&process, arguments)); }, Qt::QueuedConnection);
    QCoreApplication::exec();
    return process.End().empty() ? 0 : 1;
}
