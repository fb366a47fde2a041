#pragma once

#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Process.h>
#include <Foundation/Sync/SyncListManager.h>
#include <Foundation/Sync/SyncStorage.h>
#include <Net/Account/MyTavuAccountClient.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/ConnectionRules.h>
#include <StandIn/AccountService.h>
#include <StandIn/SyncLists.h>
#include <Support/Await.h>

#include <QDir>

/// Jane, her media server and the account service, and nothing synced yet.
struct SyncTest : testing::Test {
    SyncTest() {
        QDir(storage.BaseFolder()).removeRecursively();  // left by the previous test
        TavuNet::allowInsecureConnections = TavuNet::AutoDowngradeToInsecureConnection::Always;
        TavuNet::MyTavuHosts::Initialize({.accountServices = {service.Url().toString()}});
        service.List(attic);
        process->preferences->SyncCurrentUserId.Reset();
        FindServer();
        SignIn("jane", "harbour");
        Await(process->localDatabase.InitializeAsync());
        Await(lists.InitializeAsync());
    }
    ~SyncTest() override { process->End(); }

    void FindServer() const {
        const auto server = std::make_shared<TavuNet::TavuServer>(attic.Identifier());
        server->name = "Attic";
        server->product = "Tavu Media Server";
        server->version = QVersionNumber::fromString(QString::fromUtf8(attic.Version()));
        const auto connection = std::make_shared<TavuNet::TavuConnection>(attic.Url());
        connection->SetConnectionState(TavuNet::ConnectionState::Available);
        server->AddOrReplaceConnection(connection);
        process->serverManager->AddServer(server);
    }
    void SignIn(const QString& name, const QString& password) const {
        process->serverManager->SetMyTavuAccount(Await(TavuNet::MyTavuAccountClient().LoginAsync(name, password)),
                                                 TavuNet::AccountChange::Switched);
    }

    StandIn::MediaServer attic;
    StandIn::AccountService service;
    const std::unique_ptr<Tavu::Process> process =
        std::make_unique<Tavu::Process>(Tavu::ProcessRole::Window, TavuNet::LogIdentifier::Tavu);
    Tavu::SyncListManager& lists = *process->syncLists;
    Tavu::SyncStorage& storage = *process->syncStorage;
};
