#pragma once

#include "LogFile.h"
#include "LogIdentifier.h"
#include "SinkThread.h"

#include <Async/Completion.h>

#include <condition_variable>
#include <deque>
#include <thread>

namespace TavuNet {

/// A log file for reading. While a copy of this lives, no line is written and no log file is renamed.
struct LockedLogFile {
    QString path;
    Async::Deferral hold;
};

/// Takes log messages from any thread and adds them to this process's log file, many at a time. All work with files is
/// done on a thread of its own.
class StorageFileEventListener {
public:
    explicit StorageFileEventListener(LogIdentifier identifier, std::shared_ptr<ITraceSink> sink = {});
    ~StorageFileEventListener() { Close(); }

    /// From now on takes messages up to `level`.
    void Enable(TavuEventLevel level);
    void OnEventWritten(TavuEventLevel level, std::string message) noexcept;

    Async::Task<> FlushAsync();
    bool FlushNow(std::chrono::milliseconds limit);
    Async::Task<std::optional<LockedLogFile>> GetLockedLogFileAsync(LogIdentifier identifier);
    Async::Task<std::optional<QByteArray>> CopyLogAsync(LogIdentifier identifier);

    void Close();

private:
    /// Called on the log's thread when all lines before it have been written, or with the `failure` that prevented it.
    using Request = std::function<void(std::exception_ptr failure)>;

    struct Turn {
        std::string lines;
        Request request;
        bool isLast = false;
    };

    bool HasRoom() const;
    bool Ask(Request request);
    void Unlock();

    void Run();
    Turn AwaitTurn();
    std::exception_ptr Write(std::string& lines);
    std::optional<QString> Find(LogIdentifier identifier) const;

    std::atomic<TavuEventLevel> level_ = TavuEventLevel::Off;
    const std::unique_ptr<SinkThread> sink_;  ///< null without one

    std::mutex mutex_;  // guards the members up to `file_`
    std::condition_variable work_;
    std::condition_variable room_;
    std::string lines_;
    int lineCount_ = 0;
    int takenCount_ = 0;  ///< lines that the thread has taken, but not yet written
    std::deque<Request> requests_;
    bool isLocked_ = false;
    bool hasFailed_ = false;
    bool isClosing_ = false;

    LogFile file_;  // used on `thread_` only
    std::thread thread_;
};

}  // namespace TavuNet
