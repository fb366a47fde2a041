#include <Core/Application/CameraUploadBehavior.h>
#include <Foundation/CameraUpload/CameraUploadOwner.h>
#include <Foundation/CameraUpload/UploadedFiles.h>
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

    // Mia signs out and in again, and then Jane comes back.
    manager.SetMyTavuAccount({}, AccountChange::SignedOut);
    ASSERT_TRUE(keeps(""));
    manager.SetMyTavuAccount(Await(MyTavuAccountClient().LoginAsync("mia", "rabbit")), AccountChange::SignedIn);
    EXPECT_TRUE(IsOwnerGone());
    SignIn("jane", "harbour");
    EXPECT_FALSE(IsOwnerGone());
    hearFromAccountService("janes-third");
    EXPECT_TRUE(keeps("janes-third"));
    EXPECT_EQ(preferences.CameraUploadServerUuid(), QString::fromLatin1(attic.Identifier()));
}

TEST_F(CameraUploadBehavior, BeginsWithAllPhotosForANewOwner) {
    auto& preferences = *process->preferences;
    CameraUploadApplicationBehavior behavior(preferences, *process->serverManager);
    behavior.OnInitializingProcess();
    const struct {
        const char *user, *password;
        std::size_t known;  ///< photos that are not uploaded again
    } owners[] = {{"jane", "harbour", 1}, {"jane", "harbour", 1}, {"mia", "rabbit", 0}};
    Await(TakePathAsync({}, {}, 0));
    Await(AddUploadedFileAsync({}, {}));
    for (const auto& [user, password, known] : owners) {
        SCOPED_TRACE(user);
        SignIn(user, password);
        preferences.CameraUploadLastDate.Set(1000);
        preferences.CameraUploadIsEnabled.Set(true);
        Async::Home::Settle();
        EXPECT_TRUE(Eventually([&] { return Await(GetUploadedFilesAsync()).size() == known; }));
        EXPECT_TRUE(Eventually([&] { return preferences.CameraUploadLastDate() == (known ? 1000 : -1); }));
        preferences.CameraUploadIsEnabled.Set(false);
    }
}
