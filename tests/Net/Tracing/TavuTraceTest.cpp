#include <Net/TavuException.h>
#include <Net/Tracing/Invariant.h>
#include <Net/Tracing/LogIdentifier.h>
#include <Net/Tracing/StopwatchTrace.h>

#include "LogFolder.h"
#include "RecordingAdapter.h"

#include <Support/Await.h>

using namespace TavuNet;

namespace {

/// What the log takes of one message at each level: "EWI".
std::string Admitted() {
    const auto before = ReadLog().size();
    TavuTrace::Trace(TavuEventLevel::Off, "O");
    TavuTrace::Error("E");
    TavuTrace::Warning("W");
    TavuTrace::Info("I");
    TavuTrace::Debug("D");
    TavuTrace::Verbose("V");
    TavuTrace::Trace(static_cast<TavuEventLevel>(6), "6");
    Await(TavuTrace::FlushAsync());
    std::string admitted;
    for (const QByteArray& line : ReadLog().mid(before))
        if (!line.contains("Flushing")) admitted += line.back();
    return admitted;
}

}  // namespace

TEST(TavuTrace, TakesMessagesUpToItsLevel) {
    const auto adapter = RecordingAdapter::Install();
    Await(TavuTrace::FlushAsync());
    EXPECT_EQ(Admitted(), "");
    EXPECT_EQ(adapter->crumbs, QStringList{"E"});

    TavuTrace::Initialize(LogIdentifier::Tavu, TavuEventLevel::Info);
    EXPECT_EQ(Admitted(), "EWI");
    TavuTrace::SetTemporaryOverrideLevel(TavuEventLevel::Verbose);
    EXPECT_EQ(Admitted(), "EWIDV");
    TavuTrace::SetDefaultLevel(TavuEventLevel::Info);  // as it was
    EXPECT_EQ(Admitted(), "EWIDV");
    TavuTrace::SetDefaultLevel(TavuEventLevel::Warning);
    EXPECT_EQ(Admitted(), "EW");
    TavuTrace::EnableListener();
    EXPECT_EQ(Admitted(), "EWIDV");
    TavuTrace::SetTemporaryOverrideLevel(TavuEventLevel::Off);
    EXPECT_EQ(Admitted(), "EW");
    TavuTrace::SetDefaultLevel(TavuEventLevel::Off);
    EXPECT_EQ(Admitted(), "");
}

TEST(TavuTrace, WritesTextsAndFormats) {
    const auto adapter = RecordingAdapter::Install();
    TavuTrace::Initialize(LogIdentifier::Tavu, TavuEventLevel::Info);
    TavuTrace::Error("{braces} and {0");
    TavuTrace::Error("{0} of {1}", 1, QStringLiteral("Söhne"));
    TavuTrace::Info("{0:{1}}", 1.5, -1);  // nobody can check this width before
    constexpr Log log{"AppCore"};
    {
        const StopwatchTrace trace(log, TavuEventLevel::Info, "{0} took {1}", "Start");
    }
    {
        const StopwatchTrace trace(log, TavuEventLevel::Debug, "Start took {0}");
    }
    try {
        throw TavuException(QStringLiteral("no {0} left"));
    } catch (const TavuException&) {
        log.Failed("moving {0}", "the cache");
    }
    Invariant::Assert(true, "never seen");
    Invariant::Assert(false);
    Invariant::Assert(false, "two is two");
    TavuTrace::Close();

    QStringList messages;
    for (const QByteArray& line : ReadLog()) messages << QString::fromUtf8(line).section(" - ", 1);
    ASSERT_EQ(messages.size(), 7);
    EXPECT_EQ(messages.mid(0, 3), (QStringList{"{braces} and {0", "1 of Söhne", "{0:{1}}"}));
    EXPECT_TRUE(messages[3].startsWith("[AppCore] - Start took 0:00:00.0"));
    EXPECT_EQ(messages[4], "[AppCore] - TavuException moving the cache: no {0} left");
    EXPECT_EQ(adapter->crumbs, messages.mid(0, 2) + messages.mid(4, 1));
    EXPECT_TRUE(messages[5].contains("TavuTraceTest.cpp (") && messages[5].endsWith("TestBody()"));
    EXPECT_TRUE(messages[6].endsWith("TestBody(): two is two"));
    EXPECT_EQ(adapter->reports, messages.mid(5));
}
