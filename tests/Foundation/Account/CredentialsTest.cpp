#include <Foundation/Account/Credentials.h>
#include <Foundation/Events/EventManager.h>
#include <Foundation/Preferences/Preferences.h>

#include <Support/Keyring.h>

using Tavu::Credentials;

TEST(Credentials, RestInTheSecretServiceOnly) {
    const Tavu::EventManager events;
    const auto preferences = Async::Make<Tavu::Preferences>(TavuNet::MediaResolution{1920, 1080});
    static const PrivateBus bus;  // static, since GLib ends the process when its session bus ends
    Await(Credentials::AddAsync("jane", "harbour"));
    EXPECT_FALSE(Await(Credentials::GetAsync())) << "nobody could keep them";

    const Keyring keyring(Keyring::Unlocked);
    EXPECT_FALSE(Await(Credentials::GetAsync()));
    Await(Credentials::AddAsync("jane", "harbour"));
    const auto kept = Await(Credentials::GetAsync());
    ASSERT_TRUE(kept);
    EXPECT_EQ(kept->userName, "jane");
    EXPECT_EQ(kept->password, "harbour");

    const auto added = Credentials::AddAsync("tom", "lantern"), removed = Credentials::RemoveAsync();
    Await(removed);
    EXPECT_FALSE(Await(Credentials::GetAsync())) << "he signed out at once";
    Await(Credentials::RemoveAsync());  // nothing is stored
}
