#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Foundation/Tracing/PapertrailManager.h>
#include <Net/Devices/TavuServerManager.h>

#include <Support/Await.h>
#include <Support/HttpServer.h>

#include <QNetworkDatagram>
#include <QUdpSocket>

using namespace Tavu;
using namespace TavuNet;
using namespace std::chrono_literals;

TEST(PapertrailManagerTest, SendsTheLogForAWhileAndAsksTheUsersServers) {
    Async::ManualClock clock;
    EventManager events;
    const auto preferences = Async::Make<Preferences>(MediaResolution{1920, 1080});
    preferences->LogFileTraceLevel.Set(TavuEventLevel::Info);
    TavuServerManager manager;
    allowInsecureConnections = AutoDowngradeToInsecureConnection::Always;
    manager.SetMyTavuAccount({.userName = "jane", .accessToken = "secret", .id = 1001});

    HttpServer attic, lent({.address = "127.0.0.3"});
    const auto add = [&](const HttpServer& host, const QString& id, ConnectionOwnership ownership) {
        const auto connection = std::make_shared<TavuConnection>(host.Url());
        connection->ownership = ownership;
        connection->SetConnectionState(ConnectionState::Available);
        manager.MergeConnection(std::make_shared<TavuServer>(id), connection);
    };
    add(attic, "attic", ConnectionOwnership::Owned);
    add(lent, "lent", ConnectionOwnership::Shared);

    QUdpSocket collector;
    ASSERT_TRUE(collector.bind(QHostAddress::LocalHost));
    const Platform::InstallationSettings installation{.syslogHost = "127.0.0.1",
                                                      .syslogPort = QString::number(collector.localPort())};
    const auto logging = Async::Make<PapertrailManager>(installation, *preferences, clock);
    EXPECT_FALSE(logging->IsEnabled());
    logging->SetValue(true);
    EXPECT_TRUE(logging->IsEnabled());
    Await(logging->TraceAsync(TavuEventLevel::Warning, 7, "The attic is dark"));
    EXPECT_TRUE(Eventually([&] { return collector.hasPendingDatagrams(); }));
    EXPECT_TRUE(collector.receiveDatagram().data().endsWith("[jane] (7) WARNING - The attic is dark"));
    EXPECT_TRUE(Eventually([&] { return !attic.Log("/log/networked").empty(); }));
    EXPECT_EQ(attic.Log().back().Line(), "GET /log/networked?minutes=20 HTTP/1.1");
    EXPECT_TRUE(lent.Log().empty());

    clock.Advance(20min);
    EXPECT_FALSE(logging->IsEnabled());
    logging->SetValue(true);
    preferences->LogFileTraceLevel.Set(TavuEventLevel::Off);
    EXPECT_TRUE(Eventually([&] { return !logging->IsEnabled(); }));
}
