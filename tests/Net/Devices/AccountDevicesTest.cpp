#include <Net/Account/MyTavuHosts.h>
#include <Net/Devices/AccountDevices.h>
#include <Net/Devices/ConnectionRules.h>
#include <Net/Http/TavuDefaultHttpHeaders.h>

#include <Support/Containers.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(AccountDevices, AreReadFromTheAccountsList) {
    MyTavuHosts::Initialize({.accountServices = {"https://account.example"}});
    TavuDefaultHttpHeaders::SetCurrent({.clientIdentifier = "self"});
    const auto attic =
        CreateServer(*ReadItem("<Device name='Attic' clientIdentifier='attic' productVersion='1.2.3-x' "
                               "presence='1' publicAddressMatches='1' httpsRequired='1' ownerId='7'/>"));
    ASSERT_TRUE(attic);
    EXPECT_EQ(attic->version, QVersionNumber(1, 2, 3));
    EXPECT_TRUE(attic->isPresent && attic->isOnOurNetwork && attic->isHttpsRequired);
    EXPECT_EQ(attic->ownerId, "7");
    EXPECT_EQ(CreatePlayer(*ReadItem("<Device clientIdentifier='self'/>")), nullptr);

    const auto plain = ReadItem("<Device><Connection protocol='https' address='10.0.0.5' port='32400'/></Device>")
                           ->NetworkConnections();
    EXPECT_EQ(GetNetworkConnectionUris(plain[0]),
              QList({QUrl("https://10.0.0.5:32400"), QUrl("http://10.0.0.5:32400")}));

    const auto relays = ReadItem(
                            "<Device><Connection protocol='https' address='relay.example' port='443' relay='1'/>"
                            "<Connection protocol='http' address='relay.example' port='80' relay='1'/></Device>")
                            ->NetworkConnections();
    EXPECT_EQ(GetNetworkConnectionUris(relays[0]), QList({QUrl("https://relay.example:443")}))
        << "whatever is allowed, it leads through the internet";
    EXPECT_TRUE(GetNetworkConnectionUris(relays[1]).isEmpty());

    using enum TavuConnectionType;
    static constexpr struct {
        const char* device;
        const char* connection;
        TavuConnectionType type;
    } ways[] = {
        {"publicAddressMatches='1'", "address='10.0.0.5' local='1'", Local},
        {"publicAddressMatches='0'", "address='10.0.0.5' local='1'", Remote},
        {"publicAddressMatches='1'", "address='10.0.0.5'", Remote},
        {"synced='1'", "address='account.example'", MyTavu},
        {"synced='1'", "address='attic.example'", Remote},
        {"synced='1'", "address='account.example' relay='1'", Relay},
    };
    for (const auto& [device, connection, type] : ways) {
        const auto item = ReadItem(QByteArray("<Device clientIdentifier='attic' ") + device +
                                   "><Connection protocol='https' port='443' " + connection + "/></Device>");
        ASSERT_EQ(item->NetworkConnections().size(), 1);
        EXPECT_EQ(GetConnectionType(*item, item->NetworkConnections()[0], *CreateServer(*item)), type)
            << device << connection;
    }
}
