// tavu-test-connections ADDRESS...   tests all connections to one server, and again for every line on standard input
//
// The server at the first address is the one to test. Addresses after "remote" are remote connections:
//     tavu-test-connections https://127.0.0.2:32400 http://127.0.0.3:32400 remote https://127.0.0.4:32400
#include <Net/Devices/ConnectionRules.h>
#include <Net/Model/TavuContainer.h>

#include <Async/Cancellation.h>
#include <Support/HttpServer.h>

#include <QCoreApplication>
#include <QSslConfiguration>

#include <cstdio>
#include <iostream>

using namespace TavuNet;

namespace {

void Print(const TavuDevice& device) {
    for (const auto& connection : device.Connections())
        std::printf("%s %s\n", connection->IsActiveConnection() ? "*" : " ", qPrintable(connection->ToString()));
    std::fflush(stdout);
}

Async::Task<int> Run(QStringList addresses) {
    const auto first = std::make_shared<TavuConnection>(QUrl(addresses.value(0)));
    const auto answer = co_await first->TestConnectionAsync(TestForce::Always, {});
    if (!answer) co_return std::fprintf(stderr, "No server answers at %s\n", qPrintable(addresses.value(0))), 1;

    const auto server = std::make_shared<TavuServer>(answer->Get("machineIdentifier"));
    server->isOnOurNetwork = true;
    auto type = TavuConnectionType::Local;
    for (const QString& address : addresses) {
        if (address == "remote") {
            type = TavuConnectionType::Remote;
            continue;
        }
        const auto connection = std::make_shared<TavuConnection>(QUrl(address));
        connection->type = type;
        server->AddOrReplaceConnection(connection);
    }
    for (std::string line; std::cin;) {
        for (const auto& connection : server->Connections()) connection->ForgetLastSuccessfulCommunication();
        co_await server->TryTestConnectionsAsync(TestForce::Always, TavuDevice::TestUntil::AllAreDone, {});
        Print(*server);
        co_await Async::RunInBackground([&line] { std::getline(std::cin, line); });
    }
    co_return 0;
}

}  // namespace

int main(int argc, char** argv) {
    QCoreApplication application(argc, argv);
    Async::Home::Declare();
    QSslConfiguration trust = QSslConfiguration::defaultConfiguration();
    trust.addCaCertificates(HttpServer::Authority());  // the stand-in's
    QSslConfiguration::setDefaultConfiguration(trust);
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;

    const auto run = [](QStringList addresses) -> Async::Task<> { QCoreApplication::exit(co_await Run(addresses)); };
    QMetaObject::invokeMethod(
        &application, [&] { static_cast<void>(run(QCoreApplication::arguments().mid(1))); }, Qt::QueuedConnection);
    const int result = QCoreApplication::exec();
    Async::Home::Leave(std::chrono::seconds(1));
    return result;
}
