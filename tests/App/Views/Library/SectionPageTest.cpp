#include <App/Views/Library/SectionPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <StandIn/MediaServer.h>
#include <Support/OtherHost.h>

using namespace Tavu;

class SectionPageTest : public WindowTest {
protected:
    void SetUp() override {
        Start();
        Await(OpenServerAsync(server->Url().toString(), {}));
        LaunchShell();
        const auto sections = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections"));
        Await(
            PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::MovieSectionPage, sections->Children()[0]));
        ASSERT_TRUE(Eventually([&] { return FilmCount() > 0; }));
    }
    static int FilmCount() {
        const auto* films = dynamic_cast<SectionPage&>(*PageNavigation::Current()).DataSource().ItemList();
        return films ? films->Count() : 0;
    }

    std::optional<StandIn::MediaServer> server{std::in_place};
    const OtherHost plain{"10.0.0.5", *server};
};

TEST_F(SectionPageTest, KeepsWhatItShowsWhenItCannotBeRefreshed) {
    const int films = FilmCount();
    server.reset();
    QTest::keyClick(&Window(), Qt::Key_F5);
    EXPECT_TRUE(Shows("Error downloading data from server"));
    EXPECT_EQ(FilmCount(), films);
    TakePicture(Window(), "section-error");
}

TEST_F(SectionPageTest, LoadsAgainOverTheOnlyWayThatIsLeft) {
    const auto device = Manager().PrimaryServer();
    const auto secure = device->ActiveConnection();
    const auto other = std::make_shared<TavuNet::TavuConnection>(QUrl(plain.Url()));
    Manager().AddConnection(other, device);
    other->SetConnectionState(TavuNet::ConnectionState::Available);
    ASSERT_EQ(device->ActiveConnection(), secure);
    server->ClearLog();
    secure->SetConnectionState(TavuNet::ConnectionState::Unavailable);
    device->ChooseActiveConnectionNoTest(TavuNet::TavuDevice::KeepCurrent::No);
    EXPECT_TRUE(Eventually([&] { return !server->Log("/library/sections/*/all").empty(); }));
}
