#include "MetricsTest.h"

#include <Foundation/Metrics/MetricsFile.h>

#include <thread>

using namespace Tavu;
using namespace std::chrono_literals;
using Names = QStringList;

TEST_F(MetricsTest, TellsTheServiceWhatItMayKnowInOrder) {
    manager.SetMyTavuAccount({.accessToken = "secret", .id = 1002});
    display->SetScreenResolution({1080, 1920});
    TavuMetricsClient::Report({.name = "client:view",
                               .properties = {{"page", "\"4\" <b>&\n"}, {"type", QString()}, {"mode", ""}},
                               .deviceStatus = DeviceStatusField::DisplayOrientation});
    manager.SetMyTavuAccount({});
    clock.Advance(1900ms);
    TavuMetricsClient::Report({.name = "client:upload", .isInteraction = false});
    Flush();

    const std::string device = R"("device": {"device": "Laptop","platform": "Linux","platformVersion": "12"})";
    const std::string status = R"("deviceStatus": {"linkType": "wifi","linkId": )"
                               R"("fbec5750064b53d5c6b4dbdc3f0d279779903ab2")";
    ASSERT_EQ(collector.Lists().size(), 1);
    EXPECT_EQ(collector.Lists().first().toStdString(),
              R"([{"userId": "1002","deviceIdentifier": "client-1","event": "client:view","timestamp": 1767225600,)"
              R"("interaction": true,"properties": {"page": "\"4\" <b>&\n","mode": ""},"context": {)" +
                  status + R"(,"orientation": "portrait"},)" + device +
                  R"(}}, {"deviceIdentifier": "client-1","event": "client:upload","timestamp": 1767225601,)"
                  R"("interaction": false,"context": {)" +
                  status + "}," + device + "}}]");

    const HttpRequest request = collector.Log().back();
    EXPECT_EQ(request.Line(), "POST /collect/event HTTP/1.1");
    EXPECT_EQ(request.Header("Accept-Language"), "*") << "not the user's";
    EXPECT_FALSE(request.head.contains("X-Tavu-") || request.HasHeader("Content-Type")) << request.head.toStdString();
}

TEST_F(MetricsTest, SendsManyAtOnceAndFewAfterAWhile) {
    for (int i = 1; i <= 20; ++i) Report(QString::number(i));
    EXPECT_TRUE(Eventually([&] { return collector.Events().size() == 20; }));
    Async::Home::Settle();
    Report("late");
    clock.Advance(TavuMetricsBackingStore::FlushPeriod - 1s);
    EXPECT_EQ(collector.Lists().size(), 1);
    clock.Advance(1s);
    EXPECT_TRUE(Eventually([&] { return collector.Lists().size() == 2; }));
    Flush();
}

TEST_F(MetricsTest, KeepsWhatItCannotSendForLater) {
    network.state.internetConnection->connectivity = Platform::ConnectivityLevel::LocalAccess;
    for (const char* name : {"a", "b"}) Report(name);
    Flush();
    Report("c");
    Flush();
    EXPECT_EQ(FileContent().count("\r\n"), 2);
    EXPECT_EQ(collector.Log().size(), 0u);

    network.state.internetConnection->connectivity = Platform::ConnectivityLevel::InternetAccess;
    Flush();
    EXPECT_EQ(collector.Log().size(), 0u) << "there is nothing new";
    collector.Refuse(3, 503);  // the request with "d"
    Report("d");
    Flush();
    EXPECT_EQ(collector.EventNames(), (Names{"a", "b", "c"}));
    Report("e");
    Flush();
    EXPECT_EQ(collector.EventNames(), (Names{"a", "b", "c", "d", "e"}));
    EXPECT_EQ(FileContent(), "");
}

TEST_F(MetricsTest, SkipsLinesThatNobodyWillEverTake) {
    for (const char* line : {"[{\"event\": \"a\"}]", "[{\"event\": \"cut o", "[{\"event\": \"refused\"}]",
                             "[{\"event\": \"b\"}]", "[{\"event\": \"c\"}]"})
        MetricsFile::Append(line);
    collector.Refuse(2, 413);
    collector.Refuse(3, 500);
    Report("new");
    Flush();
    EXPECT_EQ(collector.EventNames(), (Names{"a", "new"}));
    EXPECT_EQ(FileContent(), "[{\"event\": \"b\"}]\r\n[{\"event\": \"c\"}]\r\n");
}

TEST_F(MetricsTest, KeepsNothingWhenNobodyWantsToKnow) {
    Report("before");
    client->SetEnabled(false);
    Report("after");
    Flush();
    TavuNet::MyTavuHosts::Initialize({});
    client->SetEnabled(true);
    Report("without a service");
    Flush();
    EXPECT_EQ(collector.Log().size(), 0u);
    EXPECT_FALSE(QFile::exists(File()));
}

TEST_F(MetricsTest, SendsNothingMoreWhenItIsSwitchedOff) {
    MetricsFile::Append("[{\"event\": \"old\"}]");
    collector.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Report("new");
    const auto flush = client->FlushMetricsAsync();
    EXPECT_TRUE(Eventually([&] { return !collector.Log().empty(); }));
    client->SetEnabled(false);
    collector.Release();
    Await(flush);
    EXPECT_EQ(collector.Log().size(), 1u);
}

TEST_F(MetricsTest, FilesWhatIsLeftAtTheEnd) {
    collector.Disturb("/**", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    Report("under way");
    const auto flush = client->FlushMetricsAsync();
    EXPECT_TRUE(Eventually([&] { return !collector.Log().empty(); }));
    Report("last");
    const auto last = client->FlushMetricsAsync();
    client.reset();
    Await(flush);
    Await(last);
    EXPECT_EQ(FileContent().count("\r\n"), 2);
}

TEST_F(MetricsTest, SharesTheFileWithOtherProcesses) {
    constexpr int writers = 4, lines = 10;
    std::atomic<int> sent = 0;
    {
        std::vector<std::jthread> processes;
        for (int writer = 0; writer < writers; ++writer)
            processes.emplace_back([] {
                for (int line = 0; line < lines; ++line) MetricsFile::Append("[]");
            });
        for (int sender = 0; sender < 2; ++sender)
            processes.emplace_back([&] {
                while (sent < writers * lines / 2) {
                    const auto file = MetricsFile::BeginSending();
                    if (file.lines.isEmpty()) continue;
                    MetricsFile::RemoveLines(int(file.lines.size()));
                    sent += int(file.lines.size());
                }
            });
    }
    EXPECT_EQ(sent + FileContent().count("[]\r\n"), writers * lines);
}
