#include <App/WindowTest.h>
#include <StandIn/Collector.h>
#include <StandIn/MediaServer.h>
#include <Support/FakeNetwork.h>

#include <QQmlComponent>
#include <QQmlEngine>

/// The application with a server and an internet connection, for a user who has not turned the metrics off.
struct UsageMetrics : WindowTest {
    void SetUp() override {
        UseMetricsService(collector);
        Start();
        network.emplace(Platform::NetworkState{.internetConnection = Platform::ConnectionProfile{
                                                   .connectivity = Platform::ConnectivityLevel::InternetAccess}});
        Await(Tavu::OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        ASSERT_TRUE(Shows("Continue watching"));
    }

    StandIn::Collector collector;
    StandIn::MediaServer server;
    std::optional<FakeNetwork> network;
};

TEST_F(UsageMetrics, TellWhatTheUserDid) {
    Press("Refresh");
    QTest::keyClick(&Window(), Qt::Key_Return);
    QQmlComponent component(qmlEngine(Window().contentItem()));
    component.setData(R"(
        import QtQuick
        import Tavu.App
        Item {
            x: 400; y: 300; width: 400; height: 200; z: 9
            TavuMetricsBehavior.paneName: "sidebar"
            ActionButton { text: "One"; TavuMetricsBehavior.action: "one"; onClicked: text = "Pressed" }
        })",
                      {});
    const std::unique_ptr<QObject> controls(component.create());
    ASSERT_TRUE(controls) << qPrintable(component.errorString());
    qobject_cast<QQuickItem*>(controls.get())->setParentItem(Window().contentItem());
    Press("One");
    program.reset();

    QStringList told;
    for (const QJsonObject& event : collector.Events()) {
        const QJsonObject properties = event["properties"].toObject();
        if (properties["page"] == "splash") continue;  // whether it is seen depends on the speed of the machine
        told << event["event"].toString();
        for (const char* key : {"action", "page", "type", "pane", "mode"})
            if (properties.contains(QLatin1String(key))) told.back() += ' ' + properties[QLatin1String(key)].toString();
    }
    EXPECT_EQ(told.join('\n').toStdString(), R"(client:start
client:view home
client:click refresh home mouse
client:click refresh home key
client:click one home sidebar mouse)");
}
