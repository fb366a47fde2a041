#include <App/Views/Library/SectionPage.h>
#include <App/WindowTest.h>
#include <Foundation/Pages/PageNavigation.h>
#include <StandIn/MediaServer.h>

using namespace Tavu;

class SectionPageTest : public WindowTest {
protected:
    void SetUp() override {
        Start();
        server.emplace();
        Await(OpenServerAsync(server->Url().toString(), {}));
        LaunchShell();
    }
    std::optional<StandIn::MediaServer> server;
};

TEST_F(SectionPageTest, KeepsWhatItShowsWhenItCannotBeRefreshed) {
    const auto sections = Await(TavuNet::TavuClient::FromPrimaryServer()->GetContainerAsync("/library/sections"));
    Await(PageNavigation::Current()->NavigateSafelyAsync(NavigationPage::MovieSectionPage, sections->Children()[0]));
    ASSERT_TRUE(Shows("Casting Off"));
    server.reset();
    QTest::keyClick(&Window(), Qt::Key_F5);
    EXPECT_TRUE(Shows("Error downloading data from server"));
    EXPECT_TRUE(IsShown("Casting Off"));
    TakePicture(Window(), "section-error");
}
