#include <Foundation/Account/AccountFollower.h>
#include <Net/Devices/ServerManagerState.h>
#include <Net/Tools/Text.h>

#include <Support/Await.h>

using namespace Tavu;
using TavuNet::AccountChange;
using TavuNet::MyTavuAccount;
using TavuNet::TavuServerManager;

namespace {

struct AccountFollowerTest : testing::Test {
    /// One run of the application, with its own server manager.
    struct Run {
        Run(EventManager& events, Preferences& preferences)
            : follower(Async::Make<AccountFollower>(manager, preferences, events)) {}

        TavuServerManager manager;
        std::shared_ptr<AccountFollower> follower;
    };

    static MyTavuAccount User(qint64 id, const QString& pin) {
        MyTavuAccount user{.accessToken = "token", .id = id, .isInHome = true};
        user.pinHash = user.HashPin(pin);
        return user;
    }
    QString KeptHash() const { return preferences->MyTavuAutomaticSignInPinHash(); }

    EventManager events;
    std::shared_ptr<Preferences> preferences = Async::Make<Preferences>(TavuNet::MediaResolution{1920, 1080});
};

}  // namespace

TEST_F(AccountFollowerTest, OpensTheAccountAtTheStartForWhoWantsThat) {
    const auto tom = User(1002, "4711"), ann = User(1004, "1234");
    Run first(events, *preferences);
    first.manager.SetMyTavuAccount(tom, AccountChange::SignedIn);
    preferences->MyTavuAutomaticSignIn.Set(true);
    EXPECT_TRUE(Eventually([&] { return KeptHash() == tom.pinHash; }));
    first.manager.SetMyTavuAccount(ann, AccountChange::Switched);
    EXPECT_TRUE(Eventually([&] { return KeptHash() == ann.pinHash; }));
    first.manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    first.manager.SetMyTavuAccount(tom, AccountChange::SignedIn);
    EXPECT_TRUE(Eventually([&] { return KeptHash() == tom.pinHash; }));
    const auto state = first.manager.GetPersistenceState();

    Run next(events, *preferences);
    next.manager.Restore(state);
    EXPECT_TRUE(Eventually([&] { return !next.manager.MyTavuAccount().isLocked; }));
    EXPECT_TRUE(preferences->AreProtectedPreferencesAvailable());

    preferences->MyTavuAutomaticSignIn.Set(false);
    EXPECT_TRUE(Eventually([&] { return KeptHash().isEmpty(); }));
}

TEST_F(AccountFollowerTest, ProtectsPreferencesWhileTheAccountIsLocked) {
    Run run(events, *preferences);
    run.manager.SetMyTavuAccount(User(1002, "4711"), AccountChange::SignedIn);
    run.manager.LockMyTavuAccount();
    EXPECT_FALSE(preferences->AreProtectedPreferencesAvailable());
    EXPECT_FALSE(run.manager.TryUnlockMyTavuAccount("0000"));
    EXPECT_FALSE(preferences->AreProtectedPreferencesAvailable());
    EXPECT_TRUE(run.manager.TryUnlockMyTavuAccount("4711"));
    EXPECT_TRUE(preferences->AreProtectedPreferencesAvailable());
}
