#include <Foundation/Process.h>
#include <Foundation/Tracing/PapertrailManager.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/Places.h>
#include <Support/SentrySink.h>

#include <QDir>

#include <QProcess>

using namespace TavuNet;
using Tavu::ProcessRole;

namespace {

std::string OutputOf(const QString& program, const QStringList& arguments = {}) {
    QProcess process;
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.start(program, arguments);
    EXPECT_TRUE(process.waitForFinished()) << qPrintable(program);
    EXPECT_EQ(process.exitCode(), 0);
    return process.readAllStandardOutput().toStdString();
}

}  // namespace

TEST(ProcessTest, WorksInTheBackgroundForWhoeverIsSignedIn) {
    {
        Tavu::Process application(ProcessRole::Window, LogIdentifier::Tavu);
        Await(application.RestoreAsync());
        application.preferences->SubtitleSize.Set(120);
        application.serverManager->SetMyTavuAccount(
            {.userName = "tom", .accessToken = "secret", .id = 7, .isInHome = true, .pinHash = "A1"});
        const auto attic = std::make_shared<TavuServer>("attic");
        const auto connection = std::make_shared<TavuConnection>(QUrl("https://attic.example"));
        connection->SetConnectionState(ConnectionState::Available);
        application.serverManager->MergeConnection(attic, connection);
        application.serverManager->SetPrimaryServer(attic);
        EXPECT_EQ(application.End(), std::vector<std::string>());
    }
    // The PIN keeps others from using the window. Background tasks, such as the photo upload, run without it.
    EXPECT_EQ(OutputOf(BuiltFile("tests/Probes/tavu-background")),
              "SubtitleSize=120\nuser=tom\nserver=this device\nserver=attic (primary)\n");
    EXPECT_EQ(OutputOf("ldd", {BuiltFile("tests/Probes/tavu-background")}).find("Qt6Gui"), std::string::npos);
}

TEST(ProcessTest, SendsNoLogOfTheNextUser) {
    Tavu::Process application(ProcessRole::Window, LogIdentifier::Tavu);
    Await(application.RestoreAsync());
    const auto& logging = *application.networkLogging;
    int changes = 0;
    QObject::connect(&*application.serverManager, &TavuServerManager::myTavuAccountChanged, &*application.serverManager,
                     [&] {
                         ++changes;
                         EXPECT_FALSE(logging.Value());
                     });
    for (const auto change : {AccountChange::SignedIn, AccountChange::Switched, AccountChange::SignedOut}) {
        application.networkLogging->SetValue(true);
        application.serverManager->SetMyTavuAccount({.userName = "tom", .id = 7}, change);
    }
    EXPECT_EQ(changes, 3);
    EXPECT_EQ(application.End(), std::vector<std::string>());
}

TEST(ProcessTest, ReportsNoCrashOnceTheUserForbidsIt) {
    const SentrySink sink;
    QDir().mkpath(Platform::ConfigFolder());
    QFile installation(Platform::ConfigFolder() + "/installation.conf");
    ASSERT_TRUE(installation.open(QIODevice::WriteOnly));
    installation.write("[CrashReports]\nEndpoint=" + sink.Dsn().toUtf8());
    installation.close();
    const auto report = [](const QString& message) {
        Await(CrashReportHelper::LogMessageAsync(message, CrashReportLogLevel::Error));
    };
    const auto isStoreEmpty = [] { return QDir(Platform::CacheFolder() + "/crash").isEmpty(); };

    Tavu::Process application(ProcessRole::Window, LogIdentifier::Tavu);
    report("one");
    Await(CrashReportHelper::FlushAsync());
    EXPECT_EQ(sink.Log().size(), 1);
    report("two");
    EXPECT_FALSE(isStoreEmpty());
    application.preferences->EnableCrashReporting.Set(false);
    EXPECT_TRUE(Eventually(isStoreEmpty));
    report("three");
    Await(CrashReportHelper::FlushAsync());
    EXPECT_TRUE(isStoreEmpty());
    EXPECT_EQ(sink.Log().size(), 1);
}
