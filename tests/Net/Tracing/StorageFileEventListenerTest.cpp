#include <Net/Tracing/StorageFileEventListener.h>

#include "LogFolder.h"

#include <Async/Cancellation.h>
#include <Async/Together.h>
#include <Support/Await.h>

#include <QDateTime>
#include <QRegularExpression>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <latch>

using namespace std::chrono_literals;
using namespace TavuNet;

namespace {

struct InfoLog : StorageFileEventListener {
    explicit InfoLog(std::shared_ptr<ITraceSink> sink = {}) : StorageFileEventListener(LogIdentifier::Tavu, sink) {
        Enable(TavuEventLevel::Info);
    }
    void Write(const std::string& message) { OnEventWritten(TavuEventLevel::Info, message); }
};

/// The messages of the file, without what the log put before them.
QByteArrayList LogMessages(const QString& name = QStringLiteral("Tavu.log")) {
    QByteArrayList messages;
    for (const QByteArray& line : ReadLog(name)) messages << line.mid(line.indexOf(" - ") + 3);
    return messages;
}

}  // namespace

TEST(StorageFileEventListener, WritesALineForEachMessageByItself) {
    InfoLog log;
    log.Write("Jürgen's {attic}");
    log.OnEventWritten(TavuEventLevel::Debug, "above the level");
    log.OnEventWritten(TavuEventLevel::Warning, "X-Tavu-Token=secret");
    ASSERT_TRUE(Eventually([] { return ReadLog().size() == 2; }));
    const auto start = QDateTime::currentDateTime().addSecs(-10).toString("yyyy-MM-dd HH:mm:ss:zzz0");
    const QRegularExpression form(
        "^(\\d{4}-\\d\\d-\\d\\d \\d\\d:\\d\\d:\\d\\d:\\d{4}) \\[(\\d+)\\] INFO - Jürgen's {attic}$");
    const auto parts = form.match(QString::fromUtf8(ReadLog()[0]));
    ASSERT_TRUE(parts.hasMatch()) << ReadLog()[0].toStdString();
    EXPECT_GT(parts.captured(1), start);
    EXPECT_EQ(parts.captured(2).toInt(), gettid());
    EXPECT_TRUE(ReadLog()[1].endsWith("WARNING - X-Tavu-Token=xxxxxxxxxxxxxxxxxxxx"));
}

TEST(StorageFileEventListener, KeepsEveryLineOfEveryThreadInOrder) {
    constexpr int threads = 8, lines = 1000;  // fits into the files that are kept
    {
        InfoLog log;
        std::latch start(threads);
        std::vector<std::jthread> writers;
        for (int thread = 0; thread < threads; ++thread)
            writers.emplace_back([&, thread] {
                start.arrive_and_wait();
                for (int line = 0; line < lines; ++line)
                    log.Write(fmt::format("{} {} ?X-Tavu-Token=secret{}", thread, line, line));
            });
    }
    std::map<QByteArray, int> next;
    for (const char* name : {"Tavu.log.4", "Tavu.log.3", "Tavu.log.2", "Tavu.log.1", "Tavu.log"})
        for (const QByteArray& message : LogMessages(name)) {
            const auto thread = message.left(1);
            EXPECT_EQ(message,
                      thread + ' ' + QByteArray::number(next[thread]++) + " ?X-Tavu-Token=xxxxxxxxxxxxxxxxxxxx");
        }
    EXPECT_EQ(next.size(), threads);
    for (const auto& [thread, count] : next) EXPECT_EQ(count, lines);
}

TEST(StorageFileEventListener, LetsTheOtherThreadsWaitForASlowDiskButNeverTheMainThread) {
    InfoLog log;
    log.Write("first");
    Await(log.FlushAsync());
    const QByteArray file = (Platform::StateFolder() + "/Logs/Tavu.log").toUtf8();
    QFile::remove(file);
    ASSERT_EQ(mkfifo(file, 0600), 0);  // takes nothing until somebody reads
    for (int line = 0; line < 1000; ++line) log.Write("more than may wait");

    std::atomic<bool> isWritten = false;
    const std::jthread other([&] {
        log.Write("one more");
        isWritten = true;
    });
    Await(Async::Delay(50ms));
    EXPECT_FALSE(isWritten);
    const int reader = open(file, O_RDWR | O_NONBLOCK);
    EXPECT_TRUE(Eventually([&] {
        std::array<char, 4096> lines;
        return read(reader, lines.data(), lines.size()) < 0 && isWritten;
    }));
}

TEST(StorageFileEventListener, KeepsLinesUntilTheyCanBeWritten) {
    const QString folder = Platform::StateFolder() + "/Logs";
    ASSERT_TRUE(QFile(folder).open(QFile::WriteOnly));  // a file is in the way
    InfoLog log;
    log.Write("0");
    EXPECT_ANY_THROW(Await(log.FlushAsync()));
    std::thread([&log] {
        for (int line = 1; line < 1000; ++line) log.Write(std::to_string(line));  // more than otherwise may wait
    }).join();
    QFile::remove(folder);
    Await(log.FlushAsync());
    EXPECT_EQ(LogMessages().size(), 1000);
    EXPECT_EQ(LogMessages().last(), "999");
}

TEST(StorageFileEventListener, KeepsTheLatestLinesOfALongFailure) {
    const QString folder = Platform::StateFolder() + "/Logs";
    ASSERT_TRUE(QFile(folder).open(QFile::WriteOnly));
    InfoLog log;
    for (int line = 0; line < 200; ++line) log.Write(std::string(100'000, '-') + std::to_string(line));
    EXPECT_ANY_THROW(Await(log.FlushAsync()));
    QFile::remove(folder);
    Await(log.FlushAsync());
    const auto messages = LogMessages();
    EXPECT_EQ(messages.size(), 167);  // 16 MiB
    EXPECT_TRUE(messages.first().startsWith("--") && messages.first().endsWith("-33"));
    EXPECT_TRUE(messages.last().endsWith("-199"));
}

TEST(StorageFileEventListener, HoldsStillWhileAFileIsRead) {
    WriteLog("Tavu.log", "last run\n");
    InfoLog log;
    EXPECT_FALSE(Await(log.GetLockedLogFileAsync(LogIdentifier::Tavu)));  // that is not this run's yet
    log.Write("before");
    EXPECT_TRUE(Await(log.CopyLogAsync(LogIdentifier::Tavu))->endsWith("before\n"));
    EXPECT_EQ(Await(log.CopyLogAsync(LogIdentifier::TavuPrevious)), "last run\n");
    EXPECT_FALSE(Await(log.CopyLogAsync(LogIdentifier::VoiceCommandBackgroundTask)));

    auto file = Await(log.GetLockedLogFileAsync(LogIdentifier::Tavu));
    ASSERT_TRUE(file);
    EXPECT_TRUE(file->path.endsWith("/Logs/Tavu.log"));
    log.Write("meanwhile");
    const auto flush = log.FlushAsync();
    EXPECT_EQ(Await(Async::First(flush, Async::Delay(50ms))), 1);
    EXPECT_EQ(LogMessages(), QByteArrayList{"before"});
    file.reset();
    Await(flush);
    EXPECT_EQ(LogMessages(), (QByteArrayList{"before", "meanwhile"}));
}

TEST(StorageFileEventListener, WritesItsLastLinesWithoutAnEventLoop) {
    InfoLog log;
    log.Write("a");
    EXPECT_TRUE(log.FlushNow(2s));
    const auto file = Await(log.GetLockedLogFileAsync(LogIdentifier::Tavu));
    log.Write("b");
    EXPECT_TRUE(log.FlushNow(2s));  // the reader ends with the process, too
    EXPECT_EQ(LogMessages(), (QByteArrayList{"a", "b"}));
    log.Write("c");
    log.Close();
    log.Write("too late");
    EXPECT_TRUE(log.FlushNow(2s));
    Await(log.FlushAsync());
    EXPECT_EQ(LogMessages(), (QByteArrayList{"a", "b", "c"}));
}

TEST(StorageFileEventListener, IsNeitherHeldUpNorFedByItsSink) {
    struct Sink : ITraceSink {
        bool IsEnabled() const override {
            log->Write("asked");
            return true;
        }
        Async::Task<> TraceAsync(TavuEventLevel level, int threadId, std::string message) override {
            mayGoOn.wait();
            log->Write("got one");
            std::scoped_lock lock(mutex);
            messages.push_back(fmt::format("{} {} - {}", threadId, GetUpperName(level), message));
            throw std::runtime_error("The collector is away");
        }

        InfoLog* log = nullptr;
        std::latch mayGoOn{1};
        std::mutex mutex;
        std::vector<std::string> messages;
    };
    const auto sink = std::make_shared<Sink>();
    InfoLog log(sink);
    sink->log = &log;
    log.Write("Token: secret");
    log.Write("second");
    Await(log.FlushAsync());
    EXPECT_EQ(LogMessages(), (QByteArrayList{"Token: xxxxxxxxxxxxxxxxxxxx", "asked", "second", "asked"}));

    sink->mayGoOn.count_down();
    log.Close();
    const std::string start = std::to_string(gettid()) + " INFO - ";
    EXPECT_EQ(sink->messages, (std::vector{start + "Token: xxxxxxxxxxxxxxxxxxxx", start + "second"}));
    EXPECT_EQ(sink.use_count(), 1);
}
