#include <Net/TavuException.h>
#include <Net/Tracing/ExceptionText.h>

#include <gtest/gtest.h>

TEST(ExceptionText, JoinsTheChain) {
    std::exception_ptr caught;
    try {
        try {
            throw std::range_error("refused");
        } catch (...) {
            throw TavuNet::TavuException(QStringLiteral("No way to the attic"));
        }
    } catch (...) {
        caught = std::current_exception();
    }
    EXPECT_EQ(TavuNet::GetInnerExceptionChainText(caught), "TavuException->range_error");
    EXPECT_EQ(TavuNet::GetInnerExceptionChainMessage(caught), "No way to the attic | refused");
    EXPECT_EQ(TavuNet::GetMessage(caught), "No way to the attic");
}
