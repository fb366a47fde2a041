#include <Net/Services/ServiceRepository.h>

#include <gtest/gtest.h>

using TavuNet::ServiceRepository;

namespace {

struct IDoorbell {
    virtual ~IDoorbell() = default;
    virtual int Rings() const = 0;
};

struct Doorbell : IDoorbell {
    explicit Doorbell(int rings) : rings(rings) {}
    int Rings() const override { return rings; }
    int rings;
};

}  // namespace

TEST(ServiceRepository, FindsTheLatestServiceByItsInterface) {
    EXPECT_EQ(ServiceRepository::Get<IDoorbell>(), nullptr);
    ServiceRepository::RegisterService<IDoorbell>(std::make_shared<Doorbell>(1));
    ServiceRepository::RegisterService<IDoorbell>(std::make_shared<Doorbell>(2));
    EXPECT_EQ(ServiceRepository::Get<IDoorbell>()->Rings(), 2);
    EXPECT_EQ(ServiceRepository::Get<Doorbell>(), nullptr);
}
