#include <App/Popups/ModalDialog.h>
#include <App/Views/CameraUpload/CameraUploadPreferencesDataSource.h>
#include <App/Views/CameraUpload/CreateLibraryOrAlbumPopup.h>
#include <App/Views/Settings/PreferencesPageDataSource.h>
#include <App/Views/Shell/TavuShell.h>
#include <App/WindowTest.h>
#include <Foundation/CameraUpload/UploadedFiles.h>
#include <Foundation/Sync/LocalDatabase.h>
#include <Net/Account/MyTavuSession.h>
#include <Net/Http/TavuClient.h>
#include <StandIn/AccountService.h>
#include <Support/CameraFolder.h>

using namespace std::chrono_literals;
using namespace Tavu;
using namespace TavuNet;

/// Jane decides where her photos go.
class CameraUploadSettings : public WindowTest {
protected:
    void SetUp() override {
        account.List(attic);
        account.List(cabin);
        UseAccountService(account);
        // Stands in for the program that uploads in the background.
        ASSERT_TRUE(QFile::link("/bin/true", programs.filePath("tavu-camera-upload")));
        qputenv("PATH", programs.path().toUtf8() + ':' + qgetenv("PATH"));
        Start();
        Await(Manager().Session().SignInMyTavuAsync("jane", "harbour", MyTavuSession::PinLock::Open, 15s));
        for (const auto* server : {&cabin, &attic}) OpenListed(*server);
        LaunchShell();
    }

    /// Opens a server that the account lists.
    void OpenListed(const StandIn::MediaServer& server) {
        Await(OpenServerAsync(server.Url().toString(), {}));
        Manager().PrimaryServer()->ActiveConnection()->origin = ConnectionOrigin::MyTavu;
    }

    CameraUploadPreferencesDataSource& Open() {
        Interface().ShowPreferences(PreferencesPageSection::CameraUpload);
        auto* section =
            dynamic_cast<CameraUploadPreferencesDataSource*>(PreferencesPageDataSource::Shown()->Selected());
        EXPECT_TRUE(Eventually([&] { return !section->IsProgressVisible(); }));
        return *section;
    }
    /// Whether the proposed name in the popup is selected, so that typing replaces it.
    bool IsNameSelected() {
        return Eventually([&] {
            const QQuickItem* name = Window().activeFocusItem();
            return name && name->property("selectedText") == "Camera Roll";
        });
    }
    void Close() {
        QTest::keyClick(&Window(), Qt::Key_Escape);
        ASSERT_TRUE(Eventually([] { return !PreferencesPageDataSource::Shown(); }));
    }
    NavBarSectionsDataSource& Menu() {
        return dynamic_cast<TavuShell&>(*Interface().RootFrame().CurrentPage()).DataSource().Menu();
    }
    bool MenuHas(const QString& library) {
        return std::ranges::any_of(Menu().Libraries().Entries(),
                                   [&](const auto& entry) { return entry->Title() == library; });
    }
    auto Target() {
        const auto& preferences = *program->process.preferences;
        return std::tuple(preferences.CameraUploadServerUuid(), preferences.CameraUploadSectionId(),
                          preferences.CameraUploadSectionTitle(), preferences.CameraUploadAlbumName());
    }

    StandIn::AccountService account;
    StandIn::MediaServer attic;
    StandIn::MediaServer cabin{{.address = "127.0.0.4"}, {.name = "Cabin"}};
    const CameraFolder camera;
    const QTemporaryDir programs;
};

TEST_F(CameraUploadSettings, ChangeOnlyByTheUser) {
    auto& section = Open();
    section.SetEnabled(true);
    EXPECT_EQ(program->process.preferences->CameraUploadOwner(), "1001\tJane");
    section.SelectLibrary(int(section.Libraries().indexOf("Photos on Cabin")));
    ASSERT_TRUE(Eventually([&] { return section.Albums().contains("Up north"); }));
    section.SelectAlbum(int(section.Albums().indexOf("Up north")));
    ASSERT_TRUE(Shows("Album"));
    TakeFinishedPicture("camera-upload-settings");
    auto chosen = Target();
    const QString cabinId = QString::fromLatin1(cabin.Identifier());
    EXPECT_EQ(chosen, std::tuple(cabinId, QString("4"), QString("Photos"), QString("Up north")));
    Close();

    // The attic has a section 4, too.
    Manager().FindServer(cabinId)->ActiveConnection()->SetConnectionState(ConnectionState::Unavailable);
    auto& offline = Open();
    EXPECT_EQ(offline.Libraries().value(offline.SelectedLibrary()), "Photos on Cabin (offline)");
    EXPECT_GT(offline.Libraries().size(), 1);
    EXPECT_EQ(Target(), chosen);
    offline.SelectLibrary(1);
    EXPECT_NE(Target(), chosen);
    EXPECT_EQ(offline.Libraries().value(offline.SelectedLibrary()).section(" on ", 0, 0), std::get<2>(Target()));
    EXPECT_FALSE(offline.Libraries().contains("Photos on Cabin (offline)")) << "it could not be chosen again";
    Close();
    chosen = Target();

    // The attic was opened by its address, so Jane has no token for it that could be kept.
    Await(program->process.preferences->CameraUploadEncryptedAccessToken.SetAsync(std::get<0>(chosen) + "\tjanes"));
    Await(Manager().Session().SwitchHomeUserAsync(1003, {}, 5s));
    auto& others = Open();
    EXPECT_TRUE(others.Libraries().isEmpty());
    EXPECT_TRUE(Shows("This device uploads photos for Jane. Only this user can change these settings."));
    EXPECT_FALSE(IsShown("Library"));
    EXPECT_EQ(Target(), chosen);
    Close();

    Manager().Session().SignOutMyTavu();
    Await(Manager().Session().SignInMyTavuAsync("tom", "lantern", MyTavuSession::PinLock::Open, 15s));
    auto& next = Open();
    EXPECT_FALSE(next.IsOwnedByDifferentUser()) << "nothing is uploaded for Jane any more";
    EXPECT_FALSE(next.IsEnabled());
    EXPECT_EQ(Target(), chosen) << "she may come back";
    next.SetEnabled(true);
    EXPECT_TRUE(next.IsEnabled());
    EXPECT_EQ(program->process.preferences->CameraUploadOwner(), "1002\tTom");
    EXPECT_NE(Target(), chosen);
}

TEST_F(CameraUploadSettings, SayThatTheUserMayUploadNowhere) {
    Open();
    EXPECT_NE(std::get<0>(Target()), "");
    Close();
    for (const auto& server : Manager().NonSharedServers()) server->capabilities = {};
    Manager().Publish();
    EXPECT_FALSE(Open().IsToggleAvailable());
    EXPECT_TRUE(Shows("None of your servers that accept photos is available right now."));
}

TEST_F(CameraUploadSettings, ChooseNoStrangersServer) {
    StandIn::MediaServer neighbours({.address = "127.0.0.5"}, {.name = "Next Door"});
    const QString neighboursId = QString::fromLatin1(neighbours.Identifier());
    const auto found = std::make_shared<TavuConnection>(neighbours.Url());
    found->origin = ConnectionOrigin::Discovered;
    Manager().MergeConnection(std::make_shared<TavuServer>(neighboursId), found);
    Await(found->TestConnectionAsync(TestForce::Always, {}));
    std::vector own{&attic, &cabin};
    const auto change = [&](ConnectionState state, ConnectionOwnership ownership) {
        const bool isListed = ownership != ConnectionOwnership::Unknown;
        for (const auto* server : own)
            for (const auto& connection : Manager().FindServer(server->Identifier())->Connections()) {
                connection->origin = isListed ? ConnectionOrigin::MyTavu : ConnectionOrigin::Discovered;
                connection->ownership = ownership;
                connection->SetConnectionState(state);
            }
    };
    change(ConnectionState::Unavailable, ConnectionOwnership::Owned);
    auto& withoutServers = Open();
    withoutServers.SetEnabled(true);
    EXPECT_EQ(std::get<0>(Target()), attic.Identifier()) << "the chosen one, since the other may never come back";
    withoutServers.SetEnabled(false);
    Close();
    change(ConnectionState::Available, ConnectionOwnership::Shared);
    own = {&attic};
    auto& preferences = *program->process.preferences;
    for (const auto ownership : {ConnectionOwnership::Owned, ConnectionOwnership::Unknown})
        for (const QString& chosenBefore : {QString(), neighboursId}) {
            change(ConnectionState::Unavailable, ownership);
            const bool isOwnKnown = ownership == ConnectionOwnership::Owned;
            const bool isTypedIn = chosenBefore.isEmpty();  // by a guest
            found->origin = isTypedIn ? ConnectionOrigin::Manual : ConnectionOrigin::Discovered;
            found->ownership = isTypedIn ? ConnectionOwnership::Owned : ConnectionOwnership::Unknown;
            preferences.CameraUploadServerUuid.Set(chosenBefore);
            preferences.CameraUploadSectionTitle.Set("Camera Roll");
            auto& section = Open();
            EXPECT_TRUE(section.Libraries().contains("Camera Roll on Next Door"));
            section.SetEnabled(true);
            EXPECT_EQ(section.SelectedLibrary(), isOwnKnown ? 0 : -1);
            EXPECT_EQ(std::get<0>(Target()).isEmpty(), !isOwnKnown) << "it gets the photos when it is back";
            EXPECT_NE(std::get<0>(Target()), neighboursId);
            if (!isOwnKnown) EXPECT_THROW(Await(FindCameraUploadTargetAsync({})), TavuException);
            Close();

            change(ConnectionState::Available, ConnectionOwnership::Owned);
            Open().SetEnabled(false);
            EXPECT_NE(std::get<0>(Target()), "") << "the own server is back";
            EXPECT_NE(std::get<0>(Target()), neighboursId);
            Close();
        }
    preferences.CameraUploadServerUuid.Reset();
    change(ConnectionState::Available, ConnectionOwnership::Unknown);
    auto& early = Open();
    change(ConnectionState::Available, ConnectionOwnership::Owned);  // the user has just signed in
    early.SetEnabled(true);
    Close();
    EXPECT_TRUE(Eventually([&] { return std::get<0>(Target()) == attic.Identifier(); }));
    EXPECT_TRUE(neighbours.Log("POST /**").empty());
    auto& section = Open();
    section.SetEnabled(true);
    section.SelectLibrary(int(section.Libraries().indexOf("Camera Roll on Next Door")));
    Close();
    Open();
    EXPECT_EQ(std::get<0>(Target()), neighboursId) << "the user may want it";
}

TEST_F(CameraUploadSettings, ChooseNothingForTheNextUser) {
    const auto known = Manager().FindServer(attic.Identifier())->ActiveConnection();
    for (const auto* server : {&attic, &cabin})
        Manager().FindServer(server->Identifier())->ActiveConnection()->ownership = ConnectionOwnership::Unknown;
    auto& section = Open();
    known->ownership = ConnectionOwnership::Owned;
    Await(program->process.preferences->CameraUploadEncryptedAccessToken.SetAsync("earlier\tjanes"));
    attic.ClearLog();
    attic.Disturb("/library/sections", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
    section.SetEnabled(true);
    ASSERT_TRUE(Eventually([&] { return !attic.Log("/library/sections").empty(); }));
    Close();
    Await(Manager().Session().SwitchHomeUserAsync(1003, {}, 5s));
    OpenListed(attic);
    attic.EndDisturbances();
    attic.Release();
    Async::Home::Settle();
    EXPECT_EQ(std::get<0>(Target()), "");
}

TEST_F(CameraUploadSettings, UseTheLibraryThatIsThereAlready) {
    Await(TavuClient::FromServer(attic.Identifier())
              ->PostContainerAsync("/library/sections?name=Camera%20roll&type=photo&agent=com.tavuapp.agents.none", {},
                                   {}));
    const auto& libraries = Open().Libraries();
    EXPECT_TRUE(libraries.contains("Camera roll on Attic"));
    EXPECT_FALSE(libraries.contains("Camera Roll on Attic")) << "the first upload would create a second one";
}

TEST_F(CameraUploadSettings, BeginAnewOrSayThatTheyCannot) {
    auto& lastDate = program->process.preferences->CameraUploadLastDate;
    program->process.preferences->CameraUploadIsEnabled.Set(true);
    lastDate.Set(1000);
    const auto change = [](const char* statement) {
        Await(LocalDatabase::Current()->RunAsync([=](Platform::SqliteDatabase& database) { database.Run(statement); }));
    };
    Await(AddUploadedFileAsync({}, {}));
    change("CREATE TEMP TRIGGER Lock BEFORE DELETE ON CameraUploads BEGIN SELECT RAISE(FAIL, 'locked'); END");
    Open();
    const auto beginAnew = [this] {
        Press("Start over");
        ASSERT_TRUE(Shows("Yes"));
        Press("Yes");
    };
    beginAnew();
    EXPECT_TRUE(Shows("Couldn’t start over. Check that this device’s disk has free space."));
    EXPECT_EQ(lastDate(), 1000);
    Press("OK");
    change("DROP TRIGGER Lock");
    beginAnew();
    EXPECT_TRUE(Eventually([&] { return lastDate() == -1; }));
    EXPECT_TRUE(Await(GetUploadedFilesAsync()).empty());
}

TEST_F(CameraUploadSettings, MakeALibrary) {
    const auto server = GetServersForCameraUpload(Manager()).front();
    Manager().SetPrimaryServer(server);
    ASSERT_TRUE(Eventually([&] { return Menu().HasSections(); }));
    auto& section = Open();
    section.SetEnabled(true);
    Press("New library");
    ASSERT_TRUE(IsNameSelected());
    TakeFinishedPicture("camera-upload-library");
    Type("Ferry");
    Press("Create");
    EXPECT_TRUE(
        Eventually([&] { return section.Libraries().value(section.SelectedLibrary()).startsWith("Ferry on "); }));
    EXPECT_EQ(std::get<2>(Target()), "Ferry");
    ASSERT_EQ(std::get<0>(Target()), server->id);
    EXPECT_TRUE(Eventually([&] { return MenuHas("Ferry"); }));

    Press("New library");
    ASSERT_TRUE(IsNameSelected());
    Press("Create");  // the default library, which the list offers before it exists
    EXPECT_TRUE(Eventually([&] { return std::get<2>(Target()) == "Camera Roll"; }));
    EXPECT_NE(std::get<1>(Target()), "");
    EXPECT_EQ(section.Libraries().removeDuplicates(), 0);

    // As when the program that uploads in the background has created a library.
    const auto made = Await(TavuClient::FromPrimaryServer()->PostContainerAsync(
        "/library/sections?name=Quay&type=photo&agent=com.tavuapp.agents.none", {}, {}));
    Platform::SettingsStore(Platform::ConfigFolder() + "/settings.db")
        .Set("Local", program->process.preferences->CameraUploadSectionId.key, made->Children().front()->Get("key"));
    EXPECT_TRUE(Eventually([&] { return MenuHas("Quay"); }));

    const auto requests = [&] {
        return attic.Log("/library/sections/all").size() + cabin.Log("/library/sections/all").size();
    };
    for (auto* server : {&attic, &cabin}) {
        server->Disturb("/library/sections/all", [](HttpAnswer& answer) { answer.late = HttpAnswer::untilReleased; });
        server->ClearLog();
    }
    std::size_t changes = 0;
    for (const char* name : {"Pier", "Jetty", "Photos"}) {  // the last one exists already
        section.CreateLibrary();
        auto* popup = PopupHost::Current()->Find<CreateLibraryOrAlbumPopup>();
        popup->setProperty("chosenName", name);
        popup->Save();
        ++changes;
        ASSERT_TRUE(Eventually([&] { return requests() == changes && !PopupHost::Current()->IsPopupOpen(); }));
    }
    Close();
    for (auto* server : {&attic, &cabin}) {
        server->EndDisturbances();
        server->Release();
    }
    EXPECT_TRUE(Eventually([&] { return std::get<2>(Target()) == "Jetty"; })) << "though the settings were closed";
}
