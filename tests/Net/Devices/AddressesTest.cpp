#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/Addresses.h>
#include <Net/Model/TavuContainer.h>

#include <Support/FakeNetwork.h>

#include <gtest/gtest.h>

using namespace TavuNet;

namespace {

struct AddressesTest : testing::Test {
    AddressesTest() {
        SetSecureDirectHostSuffix(".direct.example");
        SetSelfServerPort(32500);
    }

    FakeNetwork network{{.hostNames = {"Attic", "192.168.1.20", "fd00::2"}}};
};

}  // namespace

TEST_F(AddressesTest, KnowsThisMachineByAllItsNames) {
    for (const char* own : {"http://127.0.0.1", "http://LOCALHOST", "http://attic:32400", "http://192.168.1.20/library",
                            "http://[FD00::2]", "https://192-168-1-20.a1b2.direct.example"})
        EXPECT_TRUE(IsLocalhost(QUrl(own))) << own;
    for (const char* other : {"http://localhost.", "http://127.0.0.2", "http://192.168.1.2", "/library",
                              "http://192-168-1-20.a1b2.direct.example", "https://192-168-1-20.direct.example.net"})
        EXPECT_FALSE(IsLocalhost(QUrl(other))) << other;
}

TEST_F(AddressesTest, KnowsOurOwnServerByItsPortWhileItListens) {
    EXPECT_TRUE(IsSelfServer(QUrl("http://attic:32500/sync")));
    EXPECT_FALSE(IsSelfServer(QUrl("http://attic:32400")));
    EXPECT_FALSE(IsSelfServer(QUrl("http://cellar:32500")));
    SetSelfServerPort(std::nullopt);
    EXPECT_FALSE(IsSelfServer(QUrl("http://attic:32500")));
    EXPECT_FALSE(IsSelfServer(QUrl("http://attic")));
}

TEST_F(AddressesTest, TellsPrivateNetworks) {
    for (const char* host : {"10.0.0.5", "172.16.0.1", "172.31.255.255", "192.168.200.1"})
        EXPECT_TRUE(IsPrivateNetworkHost(QString(host))) << host;
    for (const char* host : {"172.15.0.1", "172.32.0.1", "192.169.0.1", "10.0.0.256", "10.0.0", "127.0.0.1",
                             "169.254.1.1", "10.attic.example.org", "fd00::2", ""})
        EXPECT_FALSE(IsPrivateNetworkHost(QString(host))) << host;
    EXPECT_TRUE(IsPrivateNetworkHost(QUrl("https://10-0-0-5.a1b2.direct.example:32400")));
    EXPECT_FALSE(IsPrivateNetworkHost(QUrl("http://10-0-0-5.a1b2.direct.example:32400")));

    EXPECT_TRUE(IsApipa("169.254.10.20"));
    EXPECT_FALSE(IsApipa("169.254.example.org"));
}

TEST(Addresses, AreMadeOfTheirParts) {
    EXPECT_EQ(TryCreateUri("http", "10.0.0.2", 32400), QUrl("http://10.0.0.2:32400"));
    EXPECT_EQ(TryCreateUri("https", "fd00::2", 1), QUrl("https://[fd00::2]:1"));
    EXPECT_TRUE(TryCreateUri("http", "10.0.0.2", 70000).isEmpty());
    EXPECT_TRUE(TryCreateUri("http", "a/b", 1).isEmpty());

    MyTavuHosts::Initialize({.accountServices = {"https://account.example"}});
    const auto uris = [](const QByteArray& connection) {
        const auto list = TavuContainer::FromXml(
            {}, "/", "<MediaContainer><Device><Connection " + connection + "/></Device></MediaContainer>");
        const auto& found = list->Children().at(0)->NetworkConnections().at(0);
        return QStringList{found.Uri().toString(), found.FallbackInsecureUri().toString()};
    };
    EXPECT_EQ(uris("protocol='https' address='10.0.0.5' port='32400' uri='https://a.example:32400'"),
              QStringList({"https://a.example:32400", "http://10.0.0.5:32400"}));
    EXPECT_EQ(uris("protocol='http' address='10.0.0.5' port='32400'"), QStringList({"http://10.0.0.5:32400", ""}));
    EXPECT_EQ(uris("protocol='https' address='account.example' port='443'"),
              QStringList({"https://account.example:443", ""}));
    EXPECT_EQ(uris("protocol='ftp' address='10.0.0.5' port='21'"), QStringList({"", ""}));
    EXPECT_EQ(uris("protocol='http' address='10.0.0.5' port='many'"), QStringList({"", ""}));
    EXPECT_FALSE(MyTavuHosts::IsMyTavuHost("www.account.example"));
}

TEST(Addresses, NothingIsASecureDirectHostWithoutTheSetting) {
    EXPECT_FALSE(IsSecureTavuDirectHost(QUrl("https://127-0-0-1.example.org")));
    EXPECT_FALSE(IsLocalhost(QUrl("https://127-0-0-1.example.org")));
}

TEST(Addresses, KeepTheTextOfWhatIsCut) {
    struct {
        const char* address;
        const char* pathAndQuery;
        const char* path;
        const char* relative;
    } const cases[] = {
        {"http://attic:32400/library/%7Ea%252Fb?x=%2f1#top", "/library/%7Ea%252Fb?x=%2f1#top", "/library/%7Ea%252Fb",
         "/library/%7Ea%252Fb?x=%2f1"},
        {"/photo?url=http://attic/a", "/photo?url=http://attic/a", "/photo", "/photo?url=http://attic/a"},
        {"library://a1b2/item/%2Flibrary", "/item/%2Flibrary", "/item/%2Flibrary", "/item/%2Flibrary"},
        {"http://attic:32400", "", "", "/"},
        {"http://attic?next=/home", "?next=/home", "", "/?next=/home"},
        {"", "", "", ""},
    };
    for (const auto& [address, pathAndQuery, path, relative] : cases) {
        EXPECT_EQ(SafeAbsolutePathAndQuery(address), pathAndQuery);
        EXPECT_EQ(SafeAbsolutePath(address), path);
        EXPECT_EQ(ToRelativeUri(address), relative);
    }
    EXPECT_EQ(SafeToString(QUrl("http://attic:32400/a%20b%252F?x=%2F")), "http://attic:32400/a%20b%252F?x=%2F");
}
