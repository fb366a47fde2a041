#include <CrashClient/CrashClient.h>
#include <CrashClient/ShellSnapshot.h>
#include <Platform/Network/NetworkInformation.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/SentrySink.h>

#include <nlohmann/json.hpp>

#include <QDir>

#include <future>

using CrashClient::CrashLogLevel;
using Json = nlohmann::ordered_json;
using namespace std::chrono_literals;

namespace Attic {

[[gnu::noinline]] void OpenDoor(int) { throw std::out_of_range("no door behind token=abc"); }

}  // namespace Attic

namespace {

std::exception_ptr Caught(const std::function<void()>& fail) {
    try {
        fail();
    } catch (...) {
        return std::current_exception();
    }
    return nullptr;
}

std::string MaskToken(std::string text) {
    if (const auto token = text.find("token="); token != std::string::npos) text.replace(token + 6, 3, "xxx");
    return text;
}

struct WiFi : Platform::NetworkInformation {
    std::optional<Platform::ConnectionProfile> InternetConnectionProfile() const override {
        Platform::ConnectionProfile profile;
        profile.connectivity = Platform::ConnectivityLevel::InternetAccess;
        profile.signalBars = 4;
        return profile;
    }
    QStringList HostNames() const override { return {}; }
};

struct CrashClientTest : testing::Test {
    QDir Store() const { return {Platform::CacheFolder() + "/crash"}; }
    int Stored() const { return static_cast<int>(Store().entryList(QDir::Files).size()); }

    Json StoredReport() const {
        QFile file(Store().filePath(Store().entryList(QDir::Files).value(0)));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return Json::parse(file.readAll());
    }

    void Capture(const QString& message, const CrashClient::CrashTexts& tags = {}) {
        Await(client->CaptureMessageAsync(message, CrashLogLevel::Warning, tags, {}));
    }

    SentrySink sink;
    Async::ManualClock clock;
    std::shared_ptr<CrashClient::CrashClient> client =
        Async::Make<CrashClient::CrashClient>(CrashClient::Dsn(sink.Dsn()), MaskToken, clock);
};

}  // namespace

TEST_F(CrashClientTest, ReportsAFailureWithItsWholeChain) {
    client->SetRelease("4f2a");
    client->SetUser({.id = "77"});
    const auto failure = Caught([] {
        try {
            Attic::OpenDoor(3);
        } catch (...) {
            std::throw_with_nested(std::runtime_error("nobody came in"));
        }
    });
    Await(client->CaptureExceptionAsync(failure, {}, {{"Address", "http://attic/?token=abc"}}));
    const Json report = StoredReport();

    std::vector<std::string> members;
    for (const auto& [name, value] : report.items()) members.push_back(name);
    EXPECT_EQ(members, (std::vector<std::string>{"event_id", "project", "release", "level", "timestamp", "message",
                                                 "platform", "logger", "culprit", "stacktrace", "exception", "user",
                                                 "tags", "environment", "extra"}));
    EXPECT_EQ(report["event_id"], Store().entryList(QDir::Files).value(0).toStdString());
    EXPECT_EQ(report["project"], "42");
    EXPECT_EQ(report["release"], "4f2a");
    EXPECT_EQ(report["level"], "error");
    EXPECT_EQ(report["message"], "std::out_of_range: no door behind token=xxx");
    EXPECT_EQ(report["culprit"], "OpenDoor(int) in Attic");
    EXPECT_EQ(report["user"].dump(), R"({"id":"77"})");
    EXPECT_TRUE(report["environment"].is_null());
    EXPECT_EQ(report["extra"]["Address"], "http://attic/?token=xxx");

    const Json& exceptions = report["exception"];
    ASSERT_EQ(exceptions.size(), 2);
    EXPECT_EQ(exceptions[0]["value"], "nobody came in");
    EXPECT_EQ(exceptions[0]["type"], "std::out_of_range");  // of the innermost, in every entry
    EXPECT_EQ(exceptions[1]["module"], "CrashClientTests");
    EXPECT_EQ(exceptions[1]["stacktrace"], report["stacktrace"]);
    EXPECT_EQ(report["stacktrace"]["frames"][0].dump(),
              R"_({"filename":"Attic","function":"OpenDoor(int)","lineno":0})_");
}

TEST_F(CrashClientTest, ReportsAFailureWhoseTextIsNoUnicode) {
    Await(client->CaptureExceptionAsync(std::make_exception_ptr(std::runtime_error("caf\xe9")), {}, {}));
    const Json report = StoredReport();
    EXPECT_EQ(report["message"], "std::runtime_error: caf\ufffd");
    EXPECT_EQ(report["stacktrace"].dump(), R"({"frames":null})");
    EXPECT_FALSE(report.contains("culprit"));
}

TEST_F(CrashClientTest, TellsWhereTheProgramIsAndWhatItRunsOn) {
    CrashClient::takeShellSnapshot = [] {
        return CrashClient::ShellSnapshot{"HomePage", {{"LoginPage", "token=abc"}}, {1280, 720.5}, true};
    };
    const WiFi network;
    client->SetDefaultTag("Server", "Attic");
    client->SetDefaultTag("Gone", "1");
    client->SetDefaultTag("Gone", std::nullopt);
    Capture("hello", {{"Server", "Cellar"}, {"OS Version", "none"}, {"Page", "7"}});
    const Json report = StoredReport();
    EXPECT_EQ(report["level"], "warning");
    EXPECT_EQ(report["tags"]["Server"], "Attic");
    EXPECT_EQ(report["tags"]["Page"], "7");
    EXPECT_NE(report["tags"]["OS Version"], "none");
    EXPECT_FALSE(report["tags"].contains("Gone"));
    EXPECT_EQ(report["tags"]["Source Page"], "HomePage");
    EXPECT_EQ(report["extra"].dump(),
              R"({"Back Stack":[{"Key":"LoginPage","Value":"token=xxx"}],"Window Size":"1280x720.5",)"
              R"("Connection Type":"InternetAccess","Internet Provider ID":"Unknown","Signal Strength":"4",)"
              R"("Screen Orientation":0,"Is Full Screen":true})");
}

TEST_F(CrashClientTest, AsksTheShellOnItsOwnThreadOnlyAndDoesWithoutIt) {
    CrashClient::takeShellSnapshot = []() -> CrashClient::ShellSnapshot { throw std::logic_error("no page"); };
    Capture("the shell is broken");
    EXPECT_EQ(StoredReport()["tags"]["Source Page"], "Unknown");
    EXPECT_TRUE(Store().removeRecursively());

    CrashClient::takeShellSnapshot = [] { return CrashClient::ShellSnapshot{"HomePage"}; };
    std::async(std::launch::async, [this] {
        static_cast<void>(client->CaptureMessageAsync("elsewhere", CrashLogLevel::Info, {}, {}));
    }).get();
    ASSERT_TRUE(Eventually([this] { return Stored() == 1; }));
    EXPECT_EQ(StoredReport()["tags"]["Source Page"], "Unknown");
    EXPECT_FALSE(StoredReport()["extra"].contains("Window Size"));
}

TEST_F(CrashClientTest, SendsWhatIsStoredAndKeepsWhatWasNotTaken) {
    Capture("one");
    const QString file = Store().entryList(QDir::Files).value(0);
    EXPECT_EQ(QFile::permissions(Store().filePath(file)) & (QFile::ReadGroup | QFile::ReadOther), 0);
    QFile damaged(Store().filePath("damaged"));
    ASSERT_TRUE(damaged.open(QIODevice::WriteOnly) && damaged.write(R"({"event_id": )"));
    damaged.close();

    for (const auto& answer : {HttpAnswer{.status = 503}, HttpAnswer::Redirect("/elsewhere", 307)}) {
        sink.AnswerReports(answer);
        sink.ClearLog();
        Await(client->FlushAsync());
        EXPECT_EQ(sink.Log().size(), 1);
        EXPECT_EQ(Store().entryList(QDir::Files), QStringList(file));
    }
    sink.AnswerReports(HttpAnswer::Html("Thanks!", 201));  // not JSON, but the status says that the report was accepted
    Await(client->FlushAsync());
    EXPECT_EQ(Stored(), 0);

    const HttpRequest report = sink.Log().back();
    EXPECT_EQ(report.Header("Content-Type"), "application/json; charset=utf-8");
    EXPECT_EQ(report.Header("X-Sentry-Auth"),
              "Sentry sentry_version=4, sentry_client=CrashClient/1.0, sentry_timestamp=1767225600, "
              "sentry_key=public, sentry_secret=secret");
    EXPECT_EQ(Json::parse(report.body)["message"], "one");
}

TEST_F(CrashClientTest, LeavesAServiceAloneThatDoesNotAnswer) {
    for (int i = 0; i < 30; ++i) Capture(QString::number(i));
    sink.AnswerReports({.late = HttpAnswer::untilReleased});
    const auto flush = client->FlushAsync();
    ASSERT_TRUE(Eventually([this] { return sink.Log().size() == 4; }));
    clock.Advance(5s);
    Await(flush);
    EXPECT_EQ(sink.Log().size(), 4);
    EXPECT_EQ(Stored(), 30);

    sink.AnswerReports({});
    const auto first = client->FlushAsync(), second = client->FlushAsync();
    Await(first);
    Await(second);
    EXPECT_EQ(Stored(), 0);
}

TEST_F(CrashClientTest, StoresEverythingBeforeTheProcessEnds) {
    std::promise<void> end;
    QThreadPool::globalInstance()->setMaxThreadCount(1);
    QThreadPool::globalInstance()->start([over = end.get_future().share()] { over.wait(); });
    const auto stuck = client->CaptureMessageAsync("just before", CrashLogLevel::Info, {}, {});
    client->CaptureLastException(std::make_exception_ptr(std::runtime_error("the last")), {});
    EXPECT_EQ(Stored(), 2);
    end.set_value();
    Await(stuck);
    EXPECT_EQ(Stored(), 2);
}
