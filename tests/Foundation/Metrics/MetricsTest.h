#pragma once

#include <Foundation/Metrics/TavuMetricsClient.h>
#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>
#include <Platform/Storage/Folders.h>
#include <StandIn/Collector.h>
#include <Support/Await.h>
#include <Support/FakeNetwork.h>

#include <QFile>

/// A process whose user allows the metrics, on a laptop that is online.
struct MetricsTest : testing::Test {
    MetricsTest() {
        QFile::remove(File());
        TavuNet::MyTavuHosts::Initialize({.metricsServices = {collector.Url().toString()}});
        TavuNet::TavuDefaultHttpHeaders::SetCurrent({.clientIdentifier = "client-1",
                                                     .device = "Laptop",
                                                     .platform = "Linux",
                                                     .platformVersion = "12",
                                                     .clientPlatform = "Linux"});
        client->SetEnabled(true);
    }

    static QString File() { return Platform::DataFolder() + "/metrics.json"; }
    static QByteArray FileContent() {
        QFile file(File());
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    static void Report(const QString& name) { Tavu::TavuMetricsClient::Report({.name = name}); }
    void Flush() { Await(client->FlushMetricsAsync()); }
    /// The events since the last call, a line each, with their properties: `client:signin {"mode": "password"}`.
    std::string Told() {
        Flush();
        QByteArrayList events;
        for (const QByteArray& list : collector.Lists().mid(told_))
            for (const QByteArray& event : list.mid(2, list.size() - 4).replace("}, {", "\n").split('\n')) {
                const auto between = [&](const QByteArray& begin, const QByteArray& end) {
                    const auto from = event.indexOf(begin) + begin.size();
                    return event.contains(begin) ? event.mid(from, event.indexOf(end, from) - from) : QByteArray();
                };
                events << (between("\"event\": \"", "\"") + ' ' +
                           between("\"properties\": ", ",\"context\": {\"device"))
                              .trimmed();
            }
        told_ = collector.Lists().size();
        return events.join('\n').toStdString();
    }

    Async::ManualClock clock;
    StandIn::Collector collector;
    FakeNetwork network{{.internetConnection = Platform::ConnectionProfile{
                             .interfaceType = Platform::InterfaceType::WiFi,
                             .connectivity = Platform::ConnectivityLevel::InternetAccess,
                             .wirelessName = "Attic",
                         }}};
    TavuNet::TavuServerManager manager;
    std::shared_ptr<Tavu::DisplayInfoService> display = std::make_shared<Tavu::DisplayInfoService>();
    std::shared_ptr<Tavu::TavuMetricsClient> client = Async::Make<Tavu::TavuMetricsClient>(display, clock);

private:
    qsizetype told_ = 0;
};
