#include <Platform/Process/Exceptions.h>

#include <gtest/gtest.h>

#include <stdexcept>

namespace Attic {

// Not static, so that stack traces contain their names.
[[gnu::noinline]] void OpenDoor(int) { throw std::out_of_range("no such door"); }

[[gnu::noinline]] void EnterHouse() {
    try {
        OpenDoor(3);
    } catch (...) {
        std::throw_with_nested(std::runtime_error("nobody came in"));
    }
}

}  // namespace Attic

extern "C" [[gnu::noinline]] void KnockInC() { throw std::runtime_error("nobody is there"); }

TEST(Exceptions, TellTheirChainAndWhereTheyWereThrown) {
    std::exception_ptr caught;
    try {
        Attic::EnterHouse();
    } catch (...) {
        caught = std::current_exception();
    }
    const auto chain = Platform::Describe(caught);
    ASSERT_EQ(chain.size(), 2);
    EXPECT_EQ(chain[0].type, "std::runtime_error");
    EXPECT_EQ(chain[0].message, "nobody came in");
    EXPECT_EQ(chain[1].type, "std::out_of_range");
    EXPECT_EQ(Platform::ShortTypeName(chain[1].type), "out_of_range");
    EXPECT_EQ(chain[1].module, "PlatformTests");
    EXPECT_TRUE(chain[1].stackTrace.starts_with("   at Attic.OpenDoor(int)\n   at Attic.EnterHouse()\n"))
        << chain[1].stackTrace;
}

TEST(Exceptions, NameTheProgramWhereThereIsNoNamespace) {
    try {
        KnockInC();
    } catch (...) {
        const auto trace = Platform::Describe(std::current_exception()).front().stackTrace;
        EXPECT_TRUE(trace.starts_with("   at PlatformTests.KnockInC\n")) << trace;
    }
}

TEST(Exceptions, AreDescribedEvenWhenNobodyThrewThem) {
    const auto chain = Platform::Describe(std::make_exception_ptr(42));
    ASSERT_EQ(chain.size(), 1);
    EXPECT_EQ(chain[0].type, "int");
    EXPECT_TRUE(Platform::Describe(nullptr).empty());

    EXPECT_THROW(KnockInC(), std::runtime_error);
    const auto unthrown = std::make_exception_ptr(std::runtime_error("in the same memory"));
    EXPECT_EQ(Platform::Describe(unthrown).front().stackTrace, "");
}
