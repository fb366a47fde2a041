#include <Foundation/Diagnostics/Diagnostics.h>
#include <Foundation/Process.h>
#include <Net/Devices/ServerManagerState.h>
#include <Net/TavuException.h>
#include <Platform/Storage/Folders.h>
#include <Support/Await.h>
#include <Support/Containers.h>

#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>

#include <minizip/unzip.h>

using namespace TavuNet;

namespace {

std::vector<std::pair<std::string, QByteArray>> Unpack(const QString& path) {
    std::vector<std::pair<std::string, QByteArray>> entries;
    const std::unique_ptr<void, decltype(&unzClose)> archive(unzOpen64(path.toUtf8().constData()), &unzClose);
    for (int found = unzGoToFirstFile(archive.get()); found == UNZ_OK; found = unzGoToNextFile(archive.get())) {
        unz_file_info64 information;
        std::string name(256, '\0');
        unzGetCurrentFileInfo64(archive.get(), &information, name.data(), name.size(), nullptr, 0, nullptr, 0);
        name.resize(information.size_filename);
        QByteArray content(qsizetype(information.uncompressed_size), '\0');
        unzOpenCurrentFile(archive.get());
        EXPECT_EQ(unzReadCurrentFile(archive.get(), content.data(), unsigned(content.size())), content.size());
        EXPECT_EQ(unzCloseCurrentFile(archive.get()), UNZ_OK) << "its checksum is wrong";
        entries.emplace_back(name, content);
    }
    return entries;
}

}  // namespace

struct DiagnosticsTest : testing::Test {
    /// Writes a log as an earlier run of one of our programs does.
    static void WriteLog(const QString& name, const QByteArray& lines) {
        QDir().mkpath(Platform::StateFolder() + "/Logs");
        QFile file(Platform::StateFolder() + "/Logs/" + name);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(lines);
    }
};

TEST_F(DiagnosticsTest, PackWhatHelpsAndNoSecret) {
    WriteLog("Tavu.log", "It went wrong\n");
    WriteLog("CameraUploadBackgroundTask.log", "No photos\n");
    WriteLog("VoiceCommandBackgroundTask.log", "Play my diary\n");
    Tavu::Process process(Tavu::ProcessRole::Window, LogIdentifier::Tavu);
    TavuTrace::SetTemporaryOverrideLevel(TavuEventLevel::Off);  // the user has switched the log off
    Await(process.RestoreAsync());
    process.serverManager->SetMyTavuAccount({.userName = "tom",
                                             .accessToken = "secret-of-tom",
                                             .id = 7,
                                             .emailAddress = "secret@example.org",
                                             .pinHash = "secret-pin",
                                             .queueEmail = "secret-queue@example.org"});
    const auto connection = std::make_shared<TavuConnection>(QUrl("https://attic.example"));
    connection->accessToken = "secret-of-attic";
    connection->SetConnectionState(ConnectionState::Available);
    process.serverManager->MergeConnection(std::make_shared<TavuServer>("attic"), connection);
    // What the server manager knows of other people: the users of the home, who lends a server, what others typed in.
    process.serverManager->FindServer("attic")->sourceTitle = "secret-friend@example.org";
    auto state = process.serverManager->GetPersistenceState();
    state.homeUsers = ToState(*ReadContainer("<MediaContainer><User email='secret-of-mia'/></MediaContainer>"));
    state.serversOfAbsentUsers.emplace_back(8, state.servers.front());
    state.serversOfAbsentUsers.back().second.name = "secret server of Mia";
    process.serverManager->Restore(state);
    state = process.serverManager->GetPersistenceState();
    EXPECT_TRUE(state.homeUsers.items.front().xml.contains("secret-of-mia"));
    EXPECT_EQ(state.serversOfAbsentUsers.size(), 1u);
    Await(process.preferences->CameraUploadEncryptedAccessToken.SetAsync("secret-of-photos"));
    process.preferences->SubtitleSize.Set(120);

    const QString path = Await(Tavu::WriteDiagnosticsAsync());
    EXPECT_EQ(QFileInfo(QFileInfo(path).path()).permissions() & (QFile::ReadGroup | QFile::ReadOther),
              QFile::Permissions());
    const auto entries = Unpack(path);
    ASSERT_EQ(entries.size(), 5u);
    const auto digest = [](const QByteArray& content) {
        return QCryptographicHash::hash(content, QCryptographicHash::Sha256).toHex().toUpper().toStdString();
    };
    EXPECT_EQ(entries[0].first, "Tavu - " + digest(entries[0].second) + ".log");
    EXPECT_TRUE(entries[0].second.contains("Tavu for Linux"));
    EXPECT_EQ(entries[1].first, "Tavu.log - " + digest("It went wrong\n") + ".1");
    EXPECT_EQ(entries[1].second, "It went wrong\n");
    EXPECT_EQ(entries[2].second, "No photos\n");
    EXPECT_EQ(entries[3].first, "ServerManagerState.xml");
    EXPECT_TRUE(entries[3].second.contains("<AccessToken>xxxxxxxxxxxxxxxxxxxx</AccessToken>"));
    EXPECT_TRUE(entries[3].second.contains("\n                    <Address>https://attic.example</Address>\n"));
    EXPECT_EQ(entries[4].first, "Preferences.xml");
    EXPECT_TRUE(entries[4].second.contains("<SubtitleSize>120</SubtitleSize>"));
    for (const auto& [name, content] : entries)
        for (const char* secret : {"secret", "CameraUploadEncryptedAccessToken", "PinHash>s", "diary"})
            EXPECT_FALSE(content.contains(secret)) << name << " has " << secret;

    QFile::remove(path);
    QDir().mkpath(path);  // a folder is in the way
    EXPECT_THROW(Await(Tavu::WriteDiagnosticsAsync()), TavuException);
    EXPECT_EQ(process.End(), std::vector<std::string>());
}
