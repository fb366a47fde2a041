#include <Core/Application/CameraUploadBehavior.h>
#include <Foundation/Sync/SyncTest.h>

using namespace Tavu;
using namespace TavuNet;

struct CameraUploadBehavior : SyncTest {};

TEST_F(CameraUploadBehavior, UploadsForItsOwnerAgainOnceSheIsBack) {
    auto& preferences = *process->preferences;
    auto& manager = *process->serverManager;
    preferences.CameraUploadServerUuid.Set(QString::fromLatin1(attic.Identifier()));
    preferences.CameraUploadIsEnabled.Set(true);
    CameraUploadApplicationBehavior behavior(preferences, manager);
    behavior.OnInitializingProcess();
    const auto hearFromAccountService = [&](const QString& token) {
        const auto connection = std::make_shared<TavuConnection>(attic.Url());
        connection->accessToken = token;
        manager.MergeConnection(std::make_shared<TavuServer>(attic.Identifier()), connection);
    };
    const auto keeps = [&](const QString& token) {
        return Eventually([&] { return preferences.CameraUploadEncryptedAccessToken().section('\t', 1) == token; });
    };
    hearFromAccountService("janes");
    ASSERT_TRUE(keeps("janes"));
    manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    ASSERT_TRUE(keeps(""));

    SignIn("jane", "harbour");
    hearFromAccountService("janes-next");
    EXPECT_TRUE(keeps("janes-next"));
    SignIn("mia", "rabbit");
    hearFromAccountService("mias");
    EXPECT_TRUE(keeps("janes-next"));
    EXPECT_EQ(preferences.CameraUploadOwner(), "1001\tJane");

    manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    ASSERT_TRUE(keeps(""));
    EXPECT_TRUE(preferences.CameraUploadIsEnabled()) << "she may come back";
    manager.SetMyTavuAccount(Await(MyTavuAccountClient().LoginAsync("tom", "lantern")), AccountChange::SignedIn);
    EXPECT_FALSE(preferences.CameraUploadIsEnabled()) << "nobody uploads for Jane any more";
    preferences.CameraUploadIsEnabled.Set(true);
    EXPECT_EQ(preferences.CameraUploadOwner(), "1002\tTom");
}
