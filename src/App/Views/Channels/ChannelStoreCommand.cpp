#include "ChannelStoreCommand.h"

#include "ChannelStorePage.h"

#include <App/Pages/Navigation/NavigationHelper.h>
#include <App/Popups/Dialogs.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Platform/Desktop/Listen.h>

namespace Tavu {

using namespace TavuNet;

namespace {

bool HasStore() {
    const auto server = TavuServerManager::Current()->PrimaryServer();
    return server && server->Ownership() == ConnectionOwnership::Owned &&
           !IsSupported(*server, ConnectionCapability::Secondary);
}

void OpenStore(PageBase& page) {
    const auto client = HasStore() ? TavuClient::FromPrimaryServer() : nullptr;
    if (client) LogExceptionIfFaulted(NavigationHelper::NavigateSafelyAsync<ChannelStorePage>(page, client));
    else
        LogExceptionIfFaulted(
            ShowSimpleDialogAsync(QObject::tr("Unable to navigate to Channel Store"),
                                  QObject::tr("This server has no channel store or the store is not accessible")));
}

}  // namespace

void ChannelStoreCommand::AddTo(PageCommands& commands, PageBase& page) {
    const auto store = Async::Make<Command>("channel store", QObject::tr("Channel Store"), "shop");
    store->isHiddenInNarrowWindow = true;
    QObject::connect(store.get(), &Command::triggered, &page, [&page] { OpenStore(page); });

    const auto* manager = TavuServerManager::Current();
    const auto update = [store = store.get()] { store->SetHidden(!HasStore()); };
    Platform::Listen(manager, &TavuServerManager::primaryServerChanged, store.get(), update);
    Platform::Listen(manager, &TavuServerManager::activeConnectionChanged, store.get(), update);
    Platform::Listen(manager, &TavuServerManager::activeConnectionStateChanged, store.get(), update);
    update();
    commands.Add(store);
}

}  // namespace Tavu
