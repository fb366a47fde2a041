#include <Foundation/Process.h>
#include <Support/Places.h>

#include <Support/Await.h>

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
    // His PIN keeps others from the window. It does not stop his photos from going home.
    EXPECT_EQ(OutputOf(BuiltFile("tests/Probes/tavu-background")),
              "SubtitleSize=120\nuser=tom\nserver=this device\nserver=attic (primary)\n");
    EXPECT_EQ(OutputOf("ldd", {BuiltFile("tests/Probes/tavu-background")}).find("Qt6Gui"), std::string::npos);
}
