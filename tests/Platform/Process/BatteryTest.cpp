#include <Platform/Process/Battery.h>
#include <Support/Await.h>
#include <Support/FakePower.h>
#include <Support/PrivateBus.h>

using Status = Platform::BatteryReport::Status;

TEST(BatteryTest, FollowsWhatTheMachineLivesOn) {
    PrivateBus bus;
    FakePower power(bus.Address());
    const auto battery = Async::Make<Platform::Battery>();
    EXPECT_FALSE(battery->Report());
    ASSERT_TRUE(Eventually([&] { return battery->Report().has_value(); }));
    EXPECT_EQ(battery->Report()->status, Status::NotPresent);
    EXPECT_FALSE(battery->Report()->percentage);

    power.Change({{"IsPresent", true}, {"State", 2u}, {"Percentage", 62.5}});
    EXPECT_TRUE(Eventually([&] { return battery->Report()->status == Status::Discharging; }));
    EXPECT_EQ(battery->Report()->percentage, 62.5);
    EXPECT_FALSE(battery->IsDischargingAndLow());
    power.Change({{"Percentage", 19.0}});
    EXPECT_TRUE(Eventually([&] { return battery->IsDischargingAndLow(); }));
    power.Change({{"State", 1u}});
    EXPECT_TRUE(Eventually([&] { return battery->Report()->status == Status::Charging; }));
    EXPECT_FALSE(battery->IsDischargingAndLow());
}
