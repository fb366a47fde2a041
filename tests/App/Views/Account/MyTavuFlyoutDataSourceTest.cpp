#include <App/Views/Account/MyTavuFlyoutDataSource.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>
#include <Net/Devices/TavuServerManager.h>
#include <Support/Await.h>

#include <QSignalSpy>

using TavuNet::TavuServerManager;

class MyTavuFlyoutDataSourceTest : public testing::Test {
protected:
    static Async::Task<> FindAda(std::stop_token) {
        TavuNet::MyTavuAccount ada;
        ada.accessToken = "token";
        ada.title = "Ada";
        ada.emailAddress = "ada@example.org";
        TavuServerManager::Current()->SetMyTavuAccount(ada);
        co_return;
    }
    static Async::Task<> Fail(std::stop_token) {
        throw std::runtime_error("No answer");
        co_return;
    }

    const Tavu::EventManager events;
    const std::shared_ptr<Tavu::Preferences> preferences =
        Async::Make<Tavu::Preferences>(TavuNet::MediaResolution(1920, 1080));
    TavuServerManager manager;
};

TEST_F(MyTavuFlyoutDataSourceTest, ShowsTheAccountAlsoWhenTheServiceFails) {
    const auto section = Async::Make<Tavu::MyTavuFlyoutDataSource>(&Fail);
    const QSignalSpy changes(section.get(), &Tavu::BindableBase::propertiesChanged);
    Await(section->LoadStateAsync({}, {}));
    EXPECT_FALSE(section->IsSignedIn());
    EXPECT_EQ(changes.count(), 1);

    Await(FindAda({}));
    EXPECT_EQ(changes.count(), 2);
    EXPECT_TRUE(section->IsSignedIn());
    EXPECT_EQ(section->Username(), "Username: Ada") << "a user of the home without a name of his own";
    EXPECT_EQ(section->EmailAddress(), "Email: ada@example.org");
}

TEST_F(MyTavuFlyoutDataSourceTest, KeepsWhetherToSignInAgain) {
    const auto section = Async::Make<Tavu::MyTavuFlyoutDataSource>(&FindAda);
    section->SetMyTavuAutomaticSignIn(true);
    EXPECT_TRUE(preferences->MyTavuAutomaticSignIn());
    EXPECT_TRUE(section->MyTavuAutomaticSignIn());
}
