#include <App/Pages/PlayCommands/PlayQueueMenus.h>
#include <App/Popups/Dialogs.h>
#include <App/Views/Library/GenericContainerPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <StandIn/MediaServer.h>
#include <Support/Containers.h>

using namespace Tavu;

TEST(GenericContainer, LooksLikeWhatItHolds) {
    using enum GenericContainerPageDataSource::GenericViewMode;
    const QByteArray track = "<Track artist='Ada' thumb='/a'/>";
    const struct {
        QByteArray children;
        GenericContainerPageDataSource::GenericViewMode mode;
    } cases[] = {
        {"", SimpleList},
        {track + track, SimpleTrackList},
        {track + "<Track artist='Ada'/>", MixedTrackList},
        {track + "<Track artist='Bo' thumb='/a'/>", MixedTrackList},
        {track, MixedTrackList},
        {"<Photo/>", PhotoGrid},
        {"<Video type='clip'/><Video type='clip'/><Photo/>", PhotoGrid},
        {"<Directory type='artist' thumb='/a'/><Directory type='artist' thumb='/b'/>", SimpleList},
        {"<Directory type='photo'/>", PhotoGrid},
        {"<Directory thumb='/a'/>", SimpleList},
        {"<Directory thumb='/a'/><Directory thumb='/a'/>", SimpleList},
        {"<Directory thumb='/a'/><Directory thumb='/b'/>", PhotoGrid},
        {"<Directory thumb='/:/resources/a'/><Directory thumb='/b'/>", SimpleList},
        {"<Video type='clip' thumb='/:/resources/a'/><Video type='clip' thumb='/b'/>", PhotoGrid},
    };
    for (const auto& [children, mode] : cases) {
        const auto container = ReadContainer("<MediaContainer>" + children + "</MediaContainer>");
        EXPECT_EQ(GenericContainerPageDataSource::ComputeGenericViewType(container->Children()), mode)
            << children.toStdString();
    }
}

class GenericContainerPageTest : public WindowTest {
protected:
    void SetUp() override {
        const auto serve = [&](const char* address, const QByteArray& content) {
            server.On(address, HttpAnswer::Xml("<MediaContainer " + content + "</MediaContainer>"));
        };
        serve("/channels/films", R"(title1="Film club">
            <Directory key="search" search="1" title="Look for films" prompt="Title or director"/>
            <Directory key="new" title="New ones"/><Directory key="old" title="Old ones"/>)");
        serve("/channels/films/new", "header='Closed' message='Come back on Friday'>");
        serve("/channels/films/old", R"(title1="Old ones"><Video type="clip" key="/1" title="Rain" thumb="/a"/>
            <Video type="clip" key="/2" title="Snow" thumb="/b"/>)");
        server.On("/channels/films/search", [](const HttpRequest& request) {
            return HttpAnswer::Xml(
                request.target.endsWith("=Harbour%20%26%20Sea")
                    ? "<MediaContainer title1='Found'><Video type='clip' key='/3' title='Blue'/></MediaContainer>"
                    : "<MediaContainer/>");
        });
        Start();
        Await(OpenServerAsync(server.Url().toString(), {}));
        LaunchShell();
        const auto client = TavuNet::TavuClient::FromPrimaryServer();
        const auto channel = ReadItem("<Directory key='/channels/films' title='Film club'/>", {}, client);
        Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::GenericContainerPage, channel));
        ASSERT_TRUE(Shows("New ones"));
    }

    StandIn::MediaServer server;
};

TEST_F(GenericContainerPageTest, GoesDeeperAndComesBackFromNothing) {
    TakePicture(Window(), "container-list");
    const auto state = dynamic_cast<GenericContainerPage&>(*PageNavigation::Current()).DataSource().SaveState();
    const auto restored = Async::Make<GenericContainerPageDataSource>();
    server.ClearLog();
    EXPECT_TRUE(restored->RestoreState(state));
    EXPECT_TRUE(Eventually([&] { return restored->Items()->Count() == 3; }));
    EXPECT_EQ(restored->Title(), "Film club");
    EXPECT_TRUE(server.Log("/channels/**").empty()) << "the saved items are shown without a request";

    Press("New ones");
    ASSERT_TRUE(Shows("Come back on Friday"));
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Shows("Old ones"));
    Press("Old ones");
    EXPECT_TRUE(Shows("Snow"));
    TakePicture(Window(), "container-videos");

    QTest::keyClick(&Window(), Qt::Key_Left, Qt::AltModifier);
    server.On("/channels/films/old", HttpAnswer::Xml("<MediaContainer/>"));
    Press("Old ones");
    EXPECT_TRUE(Shows("There are no items available"));
    EXPECT_EQ(Dialogs::Current()->Shown(), nullptr) << "the page has said it already";
}

TEST_F(GenericContainerPageTest, SearchesUntilSomethingIsFound) {
    const auto& club = dynamic_cast<GenericContainerPage&>(*PageNavigation::Current()).DataSource();
    const auto menuOf = [&](int row) { return MakeItemMenu(club.PlayQueue(), *club.Items()->ObjectAt(row), false); };
    EXPECT_TRUE(menuOf(0).empty()) << "a search directory has nothing to play";
    EXPECT_FALSE(menuOf(1).empty());
    Press("Look for films");
    ASSERT_TRUE(Shows("Title or director"));
    Type("Rain");
    QTest::keyClick(&Window(), Qt::Key_Return);
    ASSERT_TRUE(Shows("No results"));
    TakePicture(Window(), "container-search");
    Type("Harbour & Sea");
    EXPECT_FALSE(IsShown("No results")) << "the error belongs to the former text";
    QTest::keyClick(&Window(), Qt::Key_Return);
    EXPECT_TRUE(Shows("Blue"));
    EXPECT_EQ(server.Log("/channels/films/search").size(), 2)
        << "the page shows the results of the popup instead of searching again";
}
