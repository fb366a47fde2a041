#include <App/Views/Account/MyTavuFlyoutDataSource.h>
#include <Foundation/Events/EventManager.h>
#include <Net/Devices/TavuServerManager.h>
#include <Support/Await.h>

TEST(MyTavuFlyoutDataSourceTest, ShowsWhoeverIsSignedIn) {
    const Tavu::EventManager events;
    const auto preferences = Async::Make<Tavu::Preferences>(TavuNet::MediaResolution(1920, 1080));
    TavuNet::TavuServerManager manager;
    const auto section = Async::Make<Tavu::MyTavuFlyoutDataSource>();
    EXPECT_FALSE(section->IsSignedIn());

    manager.SetMyTavuAccount({.accessToken = "token", .id = 7, .title = "Ada", .emailAddress = "ada@example.org"});
    EXPECT_TRUE(section->IsSignedIn());
    EXPECT_EQ(section->Username(), "Username: Ada") << "a user of the home may have no user name, only a title";
    EXPECT_EQ(section->EmailAddress(), "Email: ada@example.org");

    section->SetMyTavuAutomaticSignIn(true);
    EXPECT_TRUE(preferences->MyTavuAutomaticSignIn());
    EXPECT_TRUE(section->MyTavuAutomaticSignIn());
}
