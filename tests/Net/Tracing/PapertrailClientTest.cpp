#include <Net/Tracing/PapertrailClient.h>

#include <Support/Await.h>

#include <QDateTime>
#include <QNetworkDatagram>
#include <QUdpSocket>

namespace {

QByteArray Received(QUdpSocket& collector) {
    return Eventually([&] { return collector.hasPendingDatagrams(); }) ? collector.receiveDatagram().data() : "";
}

}  // namespace

TEST(PapertrailClient, SendsEachMessageAsOneSyslogLine) {
    QUdpSocket collector;
    ASSERT_TRUE(collector.bind(QHostAddress::LocalHost));
    std::atomic<bool> isSignedIn = false;
    TavuNet::PapertrailClient client(QStringLiteral("127.0.0.1"), QString::number(collector.localPort()),
                                     [&] { return isSignedIn ? QStringLiteral("jane") : QString(); });
    Await(client.TrySendAsync(7, "INFO - Nobody is signed in"));
    isSignedIn = true;
    const auto now = QDateTime::currentDateTimeUtc();
    Await(client.TrySendAsync(7, "INFO - Größe\r\n<0>forged"));

    const QByteArray line = Received(collector);
    const auto sent = QLocale::c().toDateTime(line.mid(5, 15) + now.toString(" yyyy"), "MMM dd HH:mm:ss yyyy");
    EXPECT_LE(qAbs(sent.secsTo(QDateTime(now.date(), now.time()))), 10);
    EXPECT_EQ(line.left(5) + line.mid(20), "<128> x Win: [jane] (7) INFO - Größe  <0>forged");
}

TEST(PapertrailClient, GoesOnWhenTheCollectorIsBack) {
    QUdpSocket collector;
    ASSERT_TRUE(collector.bind(QHostAddress::LocalHost));
    const quint16 port = collector.localPort();
    TavuNet::PapertrailClient client(QStringLiteral("localhost"), QString::number(port),
                                     [] { return QStringLiteral("jane"); });
    collector.close();
    for (int i = 0; i < 5; ++i) Await(client.TrySendAsync(7, "INFO - lost"));
    ASSERT_TRUE(collector.bind(QHostAddress::LocalHost, port));
    EXPECT_TRUE(Eventually([&] {
        Await(client.TrySendAsync(7, "INFO - back"));
        return collector.hasPendingDatagrams();
    }));
}
