#include <Async/Changes.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/LogIdentifier.h>

#include "LogFolder.h"
#include "RecordingAdapter.h"

#include <Support/Await.h>

using namespace TavuNet;

TEST(CrashReportHelper, MasksTokensInBothFormsOfCrumbs) {
    const auto adapter = RecordingAdapter::Install();
    const QString url = "http://attic/?X-Tavu-Token=secret";
    CrashReportHelper::LeaveBreadCrumb(url.toStdString());
    CrashReportHelper::LeaveBreadCrumb("Asked {0}", url);
    EXPECT_EQ(adapter->crumbs, (QStringList{"http://attic/?X-Tavu-Token=xxxxxxxxxxxxxxxxxxxx",
                                            "Asked http://attic/?X-Tavu-Token=xxxxxxxxxxxxxxxxxxxx"}));
}

TEST(CrashReportHelper, TakesReportsWhileTheCallerHasChangesOpen) {
    const auto adapter = RecordingAdapter::Install();
    Async::Changes changes;
    {
        const Async::Changes::Change change(changes);
        Invariant::Assert(false, "nothing is half done");
    }
    EXPECT_EQ(adapter->reports.size(), 1);
}

TEST(CrashReportHelper, HearsOfEachBrokenAssumptionOnce) {
    const auto tryTwice = [](const char* name) {
        for (int i = 0; i < 2; ++i) Invariant::Assert(false, name);
    };
    tryTwice("while nobody listens");
    const auto adapter = RecordingAdapter::Install();
    tryTwice("one");
    Invariant::Assert(false, "another place");
    EXPECT_EQ(adapter->reports.size(), 2);
}

TEST(CrashReportHelper, DoesNothingWithoutAnAdapter) {
    CrashReportHelper::LeaveBreadCrumb("{0}", "a crumb");
    CrashReportHelper::LogMessage("a message", CrashReportLogLevel::Error);
    Await(CrashReportHelper::LogExceptionAsync(std::make_exception_ptr(std::runtime_error("an exception"))));
    Await(CrashReportHelper::FlushAsync());
    EXPECT_FALSE(CrashReportHelper::IsEnabled());
}

TEST(CrashReportHelper, OnlyLogsItsOwnFailures) {
    RecordingAdapter::Install()->isBroken = true;
    TavuTrace::Initialize(LogIdentifier::Tavu, TavuEventLevel::Error);
    TavuTrace::Error("Something went wrong");  // leaves a crumb
    CrashReportHelper::LogException(std::make_exception_ptr(std::runtime_error("unreported")));
    TavuTrace::Close();
    const auto lines = ReadLog();
    ASSERT_EQ(lines.size(), 3);
    EXPECT_TRUE(lines[0].endsWith("[CrashReportHelper] - runtime_error in LeaveBreadCrumb: No room for crumbs"));
    EXPECT_TRUE(lines[1].endsWith("Something went wrong"));
    EXPECT_TRUE(lines[2].endsWith("[CrashReportHelper] - runtime_error in LogException: No room for reports"));
}
