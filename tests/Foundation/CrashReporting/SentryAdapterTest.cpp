#include <Async/Cancellation.h>
#include <Async/Changes.h>
#include <Foundation/CrashReporting/SentryAdapter.h>
#include <Net/Devices/TavuServerManager.h>
#include <Net/Tracing/LogIdentifier.h>
#include <Platform/Desktop/Listen.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>

#include <nlohmann/json.hpp>

#include <QDir>
#include <QRegularExpression>

using TavuNet::CrashReportHelper, TavuNet::CrashReportLogLevel;

namespace {

struct SentryAdapterTest : testing::Test {
    SentryAdapterTest() {
        Tavu::SentryAdapter::EnsureAsyncHandlerContextRegistered();  // too early, which does no harm
        Tavu::SentryAdapter::Initialize("http://public:secret@127.0.0.1:9/42");
        Tavu::SentryAdapter::EnsureAsyncHandlerContextRegistered();
    }

    /// Waits for so many reports in the store, removes them there, and returns them by their messages.
    std::map<std::string, nlohmann::json> TakeReports(int count) {
        const QDir store(Platform::CacheFolder() + "/crash");
        EXPECT_TRUE(Eventually([&] { return store.entryList(QDir::Files).size() >= count; }));
        std::map<std::string, nlohmann::json> reports;
        for (const QString& name : store.entryList(QDir::Files)) {
            QFile file(store.filePath(name));
            EXPECT_TRUE(file.open(QIODevice::ReadOnly));
            const auto report = nlohmann::json::parse(file.readAll());
            reports[report["message"]] = report;
            file.remove();
        }
        return reports;
    }

    std::shared_ptr<TavuNet::ICrashReportAdapter> Adapter() { return CrashReportHelper::GetCrashReportAdapter(); }
};

}  // namespace

TEST_F(SentryAdapterTest, GivesAReportItsTrailUnlessItHasOne) {
    CrashReportHelper::LeaveBreadCrumb("a");
    CrashReportHelper::LeaveBreadCrumb("b");
    const auto failure = std::make_exception_ptr(std::runtime_error("refused"));
    Await(Adapter()->LogExceptionAsync(failure, {{"Page", "Home"}}, {}));
    const auto report = TakeReports(1).begin()->second;
    EXPECT_EQ(report["tags"]["Page"], "Home");
    const QString trail = QString::fromStdString(report["extra"]["Tavu Breadcrumbs"]);
    const QRegularExpression lines(R"(^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d: a\r\n\d{4}-\d\d-\d\d \d\d:\d\d:\d\d: b\r\n$)");
    EXPECT_TRUE(lines.match(trail).hasMatch()) << trail.toStdString();

    Await(Adapter()->LogExceptionAsync(failure, {}, {{"Tavu Breadcrumbs", "x"}}));
    EXPECT_EQ(TakeReports(1).begin()->second["extra"]["Tavu Breadcrumbs"], "x");
}

TEST_F(SentryAdapterTest, RefusesAMessageWithoutLevel) {
    EXPECT_THROW(static_cast<void>(Adapter()->LogMessageAsync("hm", CrashReportLogLevel::Invalid, {})),
                 std::out_of_range);
    Await(Adapter()->LogMessageAsync("hm", CrashReportLogLevel::Debug, {}));
    EXPECT_EQ(TakeReports(1)["hm"]["level"], "debug");
}

TEST_F(SentryAdapterTest, ReportsFailuresThatNobodyAwaitsAndGoesOn) {
    bool isAlive = false;
    Async::Home::Current().Post([] { throw std::runtime_error("posted"); });
    Async::Home::Current().Post([&] { isAlive = true; });
    EXPECT_TRUE(Eventually([&] { return isAlive; }));
    static_cast<void>(Async::RunInBackground([] { throw std::runtime_error("dropped"); }));
    const auto reports = TakeReports(2);
    EXPECT_EQ(reports.count("std::runtime_error: posted"), 1);
    EXPECT_EQ(reports.count("std::runtime_error: dropped"), 1);
}

TEST(UnobservedFailures, ReachTheLogWithoutCrashReportsAndStopNobody) {
    CrashReportHelper::SetCrashReportAdapter(nullptr);
    TavuNet::TavuTrace::Initialize(TavuNet::LogIdentifier::Tavu, TavuNet::TavuEventLevel::Error);
    Tavu::SentryAdapter::EnsureAsyncHandlerContextRegistered();
    Async::Home::Current().Post([] { throw std::runtime_error("posted"); });
    static_cast<void>(Async::RunInBackground([] { throw std::runtime_error("dropped"); }));
    bool isNextTold = false;
    Async::Changes changes;
    {
        Async::Changes::Change change(changes);
        change.Tell([] { throw std::runtime_error("told"); });
        change.Tell([&] { isNextTold = true; });
    }
    EXPECT_TRUE(isNextTold);
    using TavuNet::TavuServerManager;
    TavuServerManager servers;
    bool hasNextHeard = false;
    Platform::Listen(&servers, &TavuServerManager::myTavuAccountChanged, &servers,
                     [] { throw std::runtime_error("heard"); });
    Platform::Listen(&servers, &TavuServerManager::myTavuAccountChanged, &servers, [&] { hasNextHeard = true; });
    servers.SetMyTavuAccount({.userName = "tom", .id = 7});
    EXPECT_TRUE(hasNextHeard);
    for (const char* failure : {"posted", "dropped", "told", "heard"})
        EXPECT_TRUE(Eventually([&] {
            QFile log(Platform::StateFolder() + "/Logs/Tavu.log");
            return log.open(QIODevice::ReadOnly) &&
                   log.readAll().contains(QByteArray("Unobserved runtime_error: ") + failure);
        })) << failure;
}
