#include <Net/Services/ReleaseInformation.h>

#include <gtest/gtest.h>

using namespace TavuNet;

TEST(ReleaseInformation, IsReadOnceFromWhatTheBuildWrites) {
    EXPECT_THROW(ReleaseInformation::InitializeFromText("5e7373a\n2017-3-05\n1.2.0"), std::invalid_argument);
    EXPECT_TRUE(ReleaseInformation::Hash().isNull());

    ReleaseInformation::InitializeFromText("5e7373a\n2017-03-05\n1.2.0-beta.4\nbeta\n");
    EXPECT_EQ(ReleaseInformation::Hash(), "5e7373a");
    EXPECT_EQ(ReleaseInformation::CommitDate(), QDate(2017, 3, 5));
    EXPECT_EQ(ReleaseInformation::FullSemVer(), "1.2.0-beta.4");
    EXPECT_TRUE(ReleaseInformation::IsBetaTest());

    EXPECT_THROW(ReleaseInformation::Initialize("other", "2.0.0", {}, ""), std::logic_error);
    EXPECT_EQ(ReleaseInformation::Hash(), "5e7373a");
}

TEST(ReleaseInformation, NeedsNeitherTagNorDate) {
    ReleaseInformation::InitializeFromText("5e7373a\nunknown\n1.2.0\n\n");
    EXPECT_FALSE(ReleaseInformation::CommitDate().isValid());
    EXPECT_EQ(ReleaseInformation::PreReleaseTag(), "");
    EXPECT_FALSE(ReleaseInformation::IsBetaTest());
}
