#include <Net/TavuException.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/LogExceptionIfFaulted.h>
#include <Net/Tracing/LogIdentifier.h>

#include "LogFolder.h"
#include "RecordingAdapter.h"

#include <Async/Cancellation.h>
#include <Support/Await.h>

namespace {

/// Throws what a request does when `reason` was thrown below it.
template <class Reason>
void FailBecause(const Reason& reason) {
    try {
        throw reason;
    } catch (...) {
        throw TavuNet::TavuException(QStringLiteral("No way to the attic"));
    }
}

}  // namespace

TEST(ExceptionText, JoinsTheChain) {
    std::exception_ptr caught;
    try {
        FailBecause(std::range_error("refused"));
    } catch (...) {
        caught = std::current_exception();
    }
    EXPECT_EQ(TavuNet::GetInnerExceptionChainText(caught), "TavuException->range_error");
    EXPECT_EQ(TavuNet::GetMessage(caught), "No way to the attic");
}

TEST(LogExceptionIfFaulted, ReportsFailuresButNoCancellations) {
    const auto adapter = RecordingAdapter::Install();
    TavuNet::TavuTrace::Initialize(TavuNet::LogIdentifier::Tavu, TavuNet::TavuEventLevel::Error);
    const auto run = [](auto reason) -> Async::Task<QString> {
        co_await Async::Delay(std::chrono::milliseconds(1));
        FailBecause(reason);
        co_return QString();
    };
    TavuNet::LogExceptionIfFaulted(Async::Delay(std::chrono::milliseconds(1)));
    TavuNet::LogExceptionIfFaulted(run(Async::OperationCanceled()));
    TavuNet::LogExceptionIfFaulted(run(std::range_error("refused")));
    const QString line = QString::number(__LINE__ - 1);
    ASSERT_TRUE(Eventually([&] { return !adapter->reports.isEmpty(); }));
    EXPECT_EQ(adapter->reports, QStringList{"No way to the attic"});
    EXPECT_EQ(adapter->tags, (TavuNet::CrashReportTags{{"Source", "LogExceptionIfFaulted"}, {"Line Number", line}}));

    TavuNet::LogExceptionIfFaulted(run(TavuNet::TavuFileNotFoundException("/sync/film.mkv")));
    EXPECT_TRUE(Eventually([&] { return adapter->tags.value("Filename") == "/sync/film.mkv"; }));

    Await(TavuNet::TavuTrace::FlushAsync());
    const auto log = ReadLog();
    ASSERT_GE(log.size(), 2);
    EXPECT_TRUE(log[0].endsWith("ERROR - [Async::Task] - Unobserved TavuException->range_error at line " +
                                line.toUtf8() + ": No way to the attic"));
    EXPECT_TRUE(log[1].startsWith("   at "));
    TavuNet::TavuTrace::Close();
}
