#include <Net/Tools/ComparisonEngine.h>
#include <Net/Tools/ComparisonSortHelper.h>

#include <gtest/gtest.h>

#include <QVersionNumber>

using namespace TavuNet;

namespace {

/// A candidate whose n-th character tells whether it meets the n-th criterion.
using Candidate = std::string;

auto Meets(std::size_t criterion) {
    return [criterion](const Candidate& candidate) { return candidate[criterion] == '+'; };
}

}  // namespace

TEST(ComparisonEngine, LetsTheFirstCriterionOutweighAllOthers) {
    ComparisonEngine<Candidate> engine{.requiredCriteria = {Meets(0)},
                                       .orderedOptionalCriteria = {Meets(1), Meets(2), Meets(3)}};
    engine.items = {"-+++", "+-++", "++-- first", "++-- second"};
    EXPECT_EQ(engine.Choose(), "++-- first");
    engine.orderedOptionalCriteria.clear();
    EXPECT_EQ(engine.Choose(), "+-++");
    engine.items = {"-+++"};
    EXPECT_EQ(engine.Choose(), "");
}

TEST(ComparisonEngine, Counts64Criteria) {
    ComparisonEngine<Candidate> engine{.items = {'-' + std::string(63, '+'), '+' + std::string(63, '-')}};
    for (std::size_t i = 0; i < 64; ++i) engine.orderedOptionalCriteria.push_back(Meets(i));
    EXPECT_EQ(engine.Choose(), engine.items[1]);
}

TEST(ComparisonSortHelper, PutsThePreferredFirst) {
    using namespace ComparisonSortHelper;
    const auto number = [](int value) { return value; };
    const auto isEven = [](int value) { return value % 2 == 0; };
    EXPECT_TRUE(PreferTrue(4, 5, isEven) < 0);
    EXPECT_TRUE(PreferTrue(5, 4, isEven) > 0);
    EXPECT_TRUE(PreferTrue(4, 6, isEven) == 0);
    EXPECT_TRUE(PreferTrue(4, 5, [](int one, int other) { return one > other; }) > 0);
    EXPECT_TRUE(PreferTrue(4, 5, [](int, int) { return true; }) == 0);
    EXPECT_TRUE(PreferHigher(5, 7, number) > 0);
    EXPECT_TRUE(PreferLower(5, 7, number) < 0);
    EXPECT_TRUE(PreferHigher(QVersionNumber(1, 10), QVersionNumber(1, 9), [](const auto& it) { return it; }) < 0);
}
