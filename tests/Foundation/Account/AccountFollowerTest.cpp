#include <Foundation/Account/AccountFollower.h>
#include <Foundation/Process.h>
#include <Net/Devices/ServerManagerState.h>
#include <Net/Tools/Text.h>

#include <Support/Await.h>

using namespace Tavu;
using TavuNet::AccountChange;
using TavuNet::LogIdentifier;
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

TEST_F(AccountFollowerTest, OpensTheAccountAtTheStartOnlyForWhoWantsThat) {
    const auto tom = User(1002, "4711"), ann = User(1004, "1234");
    auto tomWithNewToken = tom;
    tomWithNewToken.accessToken = "newer token";
    tomWithNewToken.pinHash = tomWithNewToken.HashPin("4711");
    std::vector<std::unique_ptr<Run>> starts;  // each unlocks by itself, too, and may still be about to
    const auto opens = [&](const TavuServerManager& last) {
        auto& next = *starts.emplace_back(std::make_unique<Run>(events, *preferences));
        next.manager.Restore(last.GetPersistenceState());
        Await(next.follower->UnlockIfAutomaticSignInAsync({}));
        return !next.manager.MyTavuAccount().isLocked;
    };

    Await(preferences->InitializeAsync());
    Run run(events, *preferences);
    run.manager.SetMyTavuAccount(tom, AccountChange::SignedIn);
    EXPECT_FALSE(opens(run.manager));
    preferences->MyTavuAutomaticSignIn.Set(true);
    EXPECT_TRUE(Eventually([&] { return KeptHash() == tom.pinHash; }));
    EXPECT_TRUE(opens(run.manager));
    EXPECT_TRUE(preferences->AreProtectedPreferencesAvailable());

    run.manager.SetMyTavuAccount(ann, AccountChange::Switched);
    EXPECT_FALSE(preferences->MyTavuAutomaticSignIn()) << "she sees her own switch";
    EXPECT_FALSE(opens(run.manager)) << "only he turned it on";
    run.manager.SetMyTavuAccount(tom, AccountChange::Switched);
    EXPECT_TRUE(opens(run.manager));
    run.manager.SetMyTavuAccount(tomWithNewToken, AccountChange::Updated);
    EXPECT_TRUE(opens(run.manager));

    run.manager.LockMyTavuAccount();
    EXPECT_TRUE(opens(run.manager)) << "it was locked during sleep";
    run.follower->LockAccount();
    EXPECT_FALSE(opens(run.manager)) << "he has left it";
    Await(run.follower->UnlockIfAutomaticSignInAsync({}));
    EXPECT_TRUE(run.manager.MyTavuAccount().isLocked) << "also after sleep";
    EXPECT_TRUE(run.manager.TryUnlockMyTavuAccount("4711"));
    EXPECT_TRUE(opens(run.manager)) << "he is back";

    run.manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    run.manager.SetMyTavuAccount(tom, AccountChange::SignedIn);
    EXPECT_TRUE(opens(run.manager)) << "with his new password";

    preferences->MyTavuAutomaticSignIn.Set(false);
    EXPECT_TRUE(Eventually([&] { return KeptHash().isEmpty(); }));
    EXPECT_FALSE(opens(run.manager));
}

/// A program in the background opens the account for itself, without the PIN.
TEST(AccountFollower, StaysClosedWhateverRunsInTheBackground) {
    {
        Process window(ProcessRole::Window, LogIdentifier::Tavu);
        Await(window.RestoreAsync());
        MyTavuAccount tom{.accessToken = "token", .id = 1002, .isInHome = true};
        tom.pinHash = tom.HashPin("4711");
        window.serverManager->SetMyTavuAccount(tom, AccountChange::SignedIn);
        window.preferences->MyTavuAutomaticSignIn.Set(true);
        EXPECT_TRUE(Eventually([&] { return window.preferences->MyTavuAutomaticSignInPinHash() == tom.pinHash; }));
        window.accountFollower->LockAccount();
        EXPECT_TRUE(window.End().empty());
    }
    Process background(ProcessRole::Background, LogIdentifier::LiveTileBackgroundTask);
    Await(background.RestoreAsync());
    EXPECT_TRUE(background.serverManager->MyTavuAccount().IsPinProtected());
    EXPECT_FALSE(background.serverManager->MyTavuAccount().isLocked);
    EXPECT_TRUE(background.preferences->MyTavuAutomaticSignIn());
    Async::Home::Settle();
    EXPECT_TRUE(background.preferences->MyTavuAutomaticSignInPinHash().isEmpty());
    EXPECT_TRUE(background.End().empty());
}

TEST_F(AccountFollowerTest, ForgetsThePinOfWhoSignsOut) {
    const auto tom = User(1002, "4711");
    Run run(events, *preferences);
    run.manager.SetMyTavuAccount(tom, AccountChange::SignedIn);
    preferences->MyTavuAutomaticSignIn.Set(true);
    EXPECT_TRUE(Eventually([&] { return KeptHash() == tom.pinHash; }));
    run.manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    preferences->SetAccount(tom);
    EXPECT_TRUE(KeptHash().isEmpty());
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
