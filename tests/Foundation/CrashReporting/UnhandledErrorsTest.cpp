#include <Foundation/CrashReporting/SentryAdapter.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/Places.h>
#include <Support/SentrySink.h>

#include <nlohmann/json.hpp>

#include <QDir>
#include <QProcess>

namespace {

/// Runs a program that survives one exception and ends with a second, while the crash-report service is unreachable.
void LetAProgramFail(const QStringList& way) {
    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedChannels);
    program.start(BuiltFile("tests/Foundation/CrashReporting/FailingProgram"),
                  QStringList{"http://public:secret@127.0.0.1:9/42"} + way);
    ASSERT_TRUE(program.waitForFinished());
    EXPECT_EQ(program.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(program.exitCode(), EXIT_FAILURE);
}

}  // namespace

TEST(UnhandledErrors, ArriveAtTheNextStartWithWhatHappenedBefore) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    for (const QStringList& way : {QStringList{"event"}, {"event", "window"}, {"thread"}, {"noexcept"}}) {
        SCOPED_TRACE(way.join(' ').toStdString());
        LetAProgramFail(way);
        QFile log(Platform::StateFolder() + "/Logs/Tavu.log");
        EXPECT_TRUE(log.open(QIODevice::ReadOnly));
        EXPECT_TRUE(log.readAll().contains("ERROR - [UnhandledErrors] - Unhandled runtime_error: the end\r\n"));

        SentrySink sink;
        Tavu::SentryAdapter::Initialize(sink.Dsn());
        ASSERT_TRUE(Eventually([&] { return sink.Log().size() == 2; }));
        const QDir store(Platform::CacheFolder() + "/crash");
        EXPECT_TRUE(Eventually([&] { return store.entryList(QDir::Files).isEmpty(); }));

        std::map<std::string, std::string> trails;
        for (const HttpRequest& request : sink.Log()) {
            const auto report = nlohmann::json::parse(request.body);
            trails[report["message"]] = report["extra"]["Tavu Breadcrumbs"];
        }
        const auto &alive = trails["std::runtime_error: in posted work"], &end = trails["std::runtime_error: the end"];
        EXPECT_EQ(alive.find("step 5."), std::string::npos);
        EXPECT_NE(alive.find("step 6."), std::string::npos);
        EXPECT_NE(alive.find("step 25."), std::string::npos);
        EXPECT_NE(end.find("step 25."), std::string::npos);
        EXPECT_NE(end.find("still alive"), std::string::npos);
    }
}
