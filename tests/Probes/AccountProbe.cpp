// tavu-account SERVICE   shows the signed-in user of this account service, and all of the user's servers
//
// It restores the state of the last run, then executes commands from standard input, one a line:
//     sign-in jane harbour
//     switch 1002 4711        to another user of the home, with the PIN if there is one
//     unlock 4711
//     refresh
//     sign-out
#include <Foundation/Events/EventManager.h>
#include <Foundation/Servers/ServerManagerStorage.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Discovery/MyTavuDiscovery.h>
#include <Platform/Network/DesktopNetwork.h>

#include <QCoreApplication>

#include <cstdio>
#include <iostream>

using namespace TavuNet;
using namespace std::chrono_literals;

namespace {

void Print(const TavuServerManager& manager) {
    const MyTavuAccount& account = manager.MyTavuAccount();
    std::printf("%s%s\n", account.IsSignedIn() ? qPrintable(account.title) : "Nobody is signed in",
                account.isLocked ? " (locked)" : "");
    for (const auto& server : manager.AllServers()) {
        std::printf("%s%s\n", qPrintable(server->ToString()),
                    server == manager.PrimaryServer() ? ", the primary server" : "");
        for (const auto& connection : server->Connections())
            std::printf("  %s %s\n", connection->IsActiveConnection() ? "*" : " ", qPrintable(connection->ToString()));
    }
    std::fflush(stdout);
}

Async::Task<> DoAsync(TavuServerManager* manager, QStringList words) {
    MyTavuSession& session = manager->Session();
    const QString what = words.value(0);
    if (what == "sign-in")
        co_await session.SignInMyTavuAsync(words.value(1), words.value(2), MyTavuSession::PinLock::Open, 10s);
    else if (what == "switch") co_await session.SwitchHomeUserAsync(words.value(1).toLongLong(), words.value(2), 10s);
    else if (what == "unlock") manager->TryUnlockMyTavuAccount(words.value(1));
    else if (what == "refresh") co_await session.TryRefreshMyTavuAccountAsync();
    else if (what == "sign-out") session.SignOutMyTavu();
}

Async::Task<> RunAsync() {
    const Tavu::EventManager events;
    TavuServerManager manager;
    const auto storage = Async::Make<Tavu::ServerManagerStorage>(manager);
    const auto discovery = Async::Make<MyTavuDiscovery>(manager);
    co_await storage->RestoreAsync();
    for (std::string line; std::cin;) {
        try {
            co_await DoAsync(&manager, QString::fromStdString(line).split(' ', Qt::SkipEmptyParts));
            co_await discovery->DiscoverMyTavuDevicesAsync(10s);
            co_await storage->SaveAsync();
        } catch (const std::exception& failure) {
            std::printf("%s\n", failure.what());
        }
        Print(manager);
        co_await Async::RunInBackground([&line] { std::getline(std::cin, line); });
    }
}

}  // namespace

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    Async::Home::Declare();
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Never;
    MyTavuHosts::Initialize({.accountServices = {QCoreApplication::arguments().value(1)}});
    auto network = Async::Make<Platform::DesktopNetwork>();

    const auto run = []() -> Async::Task<> {
        co_await RunAsync();
        QCoreApplication::quit();
    };
    QMetaObject::invokeMethod(&application, [&] { static_cast<void>(run()); }, Qt::QueuedConnection);
    const int result = QCoreApplication::exec();
    network.reset();
    Async::Home::Leave(1s);
    return result;
}
