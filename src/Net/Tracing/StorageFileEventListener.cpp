#include "StorageFileEventListener.h"

#include "Invariant.h"
#include "SensitiveLogDataObfuscator.h"

#include <Async/Home.h>

#include <fmt/chrono.h>

#include <QFile>

#include <future>

#include <unistd.h>

namespace TavuNet {

namespace {

using namespace std::chrono_literals;

constexpr auto writeDelay = 200ms;
constexpr auto retryDelay = 5s;
constexpr auto longestWait = 2s;
constexpr int mostOutstandingLines = 200;
/// Limits what is kept in memory while the disk accepts nothing. In files, older lines would be gone by now as well.
constexpr std::size_t mostKeptBytes = 16 << 20;

thread_local bool isLogThread = false;

int ThreadId() {
    static thread_local const int id = gettid();
    return id;
}

/// "2026-01-31 14:07:09:0421 [1207] INFO - …"
std::string LogLine(std::chrono::system_clock::time_point time, TavuEventLevel level, const std::string& message) {
    const auto second = fmt::localtime(std::chrono::system_clock::to_time_t(time));
    const auto fraction = time.time_since_epoch() % 1s / 100us;
    return fmt::format("{:%F %T}:{:04} [{}] {} - {}\n", second, fraction, ThreadId(), GetUpperName(level), message);
}

}  // namespace

StorageFileEventListener::StorageFileEventListener(LogIdentifier identifier, std::shared_ptr<ITraceSink> sink)
    : sink_(sink ? std::make_unique<SinkThread>(std::move(sink)) : nullptr),
      file_(GetProcessName(identifier)),
      thread_([this] { Run(); }) {}

void StorageFileEventListener::Enable(TavuEventLevel level) {
    const bool isKnown = level >= TavuEventLevel::Off && level <= TavuEventLevel::Verbose;
    level_ = isKnown ? level : TavuEventLevel::Off;
    Invariant::Assert(isKnown);
}

void StorageFileEventListener::OnEventWritten(TavuEventLevel level, std::string message) noexcept try {
    if (level == TavuEventLevel::Off || level > level_) return;
    const auto time = std::chrono::system_clock::now();
    message = SensitiveLogDataObfuscator::Obscure(std::move(message));
    const std::string line = LogLine(time, level, message);

    std::unique_lock lock(mutex_);
    if (!HasRoom() && !isLogThread && !Async::Home::IsMain())
        room_.wait_for(lock, longestWait, [this] { return HasRoom(); });
    if (isClosing_) return;
    lines_ += line;
    ++lineCount_;
    const bool isAwaited = lineCount_ == 1 || lineCount_ == mostOutstandingLines / 2;
    lock.unlock();
    if (isAwaited) work_.notify_one();
    if (sink_) sink_->Trace(level, ThreadId(), message);
} catch (...) {  // out of memory: this line is lost, but the caller's work goes on
}

/// No thread waits for a disk that accepts nothing.
bool StorageFileEventListener::HasRoom() const {
    return lineCount_ + takenCount_ < mostOutstandingLines || hasFailed_ || isLocked_ || isClosing_;
}

void StorageFileEventListener::Run() {
    isLogThread = true;
    std::string lines;
    for (bool isLast = false; !isLast;) {
        const Turn turn = AwaitTurn();
        lines += turn.lines;
        const std::exception_ptr failure = Write(lines);
        if (turn.request) turn.request(failure);
        {
            std::scoped_lock lock(mutex_);
            hasFailed_ = failure != nullptr;
            if (!failure) takenCount_ = 0;
        }
        room_.notify_all();
        isLast = turn.isLast;
    }
}

StorageFileEventListener::Turn StorageFileEventListener::AwaitTurn() {
    std::unique_lock lock(mutex_);
    work_.wait(lock, [this] {
        const bool isIdle = lineCount_ + takenCount_ == 0 && requests_.empty();
        return isClosing_ || (!isIdle && !isLocked_);
    });
    // Wait for further lines, and write them all in one turn.
    work_.wait_for(lock, hasFailed_ ? retryDelay : writeDelay, [this] {
        const bool areMany = lineCount_ >= mostOutstandingLines / 2 && !hasFailed_;
        return isClosing_ || areMany || !requests_.empty();
    });

    Turn turn;
    if (!requests_.empty()) {
        turn.request = std::move(requests_.front());
        requests_.pop_front();
    }
    turn.lines = std::exchange(lines_, {});
    turn.isLast = isClosing_ && requests_.empty();
    takenCount_ += std::exchange(lineCount_, 0);
    return turn;
}

/// Leaves `lines` as they are when they cannot be written.
std::exception_ptr StorageFileEventListener::Write(std::string& lines) try {
    if (!lines.empty()) file_.Append(lines);
    lines.clear();
    return nullptr;
} catch (...) {
    if (lines.size() > mostKeptBytes) lines.erase(0, lines.find('\n', lines.size() - mostKeptBytes) + 1);
    return std::current_exception();
}

bool StorageFileEventListener::Ask(Request request) {
    {
        std::scoped_lock lock(mutex_);
        if (isClosing_) return false;
        requests_.push_back(std::move(request));
    }
    work_.notify_one();
    return true;
}

Async::Task<> StorageFileEventListener::FlushAsync() {
    std::unique_lock lock(mutex_);
    const int outstanding = lineCount_ + takenCount_;
    lock.unlock();
    if (outstanding > 0)
        OnEventWritten(TavuEventLevel::Verbose, fmt::format("[{0}] - Flushing log file storage ({1} outstanding tasks)",
                                                            "StorageFileEventListener", outstanding));

    const Async::Completion<> written;
    const bool isAsked = Ask([written](const std::exception_ptr& failure) {
        if (failure) written.Fail(failure);
        else written.Set();
    });
    if (!isAsked) written.Set();
    return written.Awaited();
}

bool StorageFileEventListener::FlushNow(std::chrono::milliseconds limit) {
    Unlock();  // a process that ends must not wait for a reader of the log
    const auto isWritten = std::make_shared<std::promise<bool>>();
    const bool isAsked = Ask([isWritten](const std::exception_ptr& failure) { isWritten->set_value(!failure); });
    auto answer = isWritten->get_future();
    return !isAsked || (answer.wait_for(limit) == std::future_status::ready && answer.get());
}

Async::Task<std::optional<LockedLogFile>> StorageFileEventListener::GetLockedLogFileAsync(LogIdentifier identifier) {
    const Async::Completion<std::optional<LockedLogFile>> locked;
    Ask([this, locked, identifier](const std::exception_ptr&) {
        const auto path = Find(identifier);
        if (!path) return void(locked.Set(std::nullopt));
        {
            std::scoped_lock lock(mutex_);
            isLocked_ = true;
        }
        locked.Set(LockedLogFile{*path, Async::Deferral(nullptr, [this](void*) { Unlock(); })});
    });
    return locked.Awaited();
}

void StorageFileEventListener::Unlock() {
    {
        std::scoped_lock lock(mutex_);
        isLocked_ = false;
    }
    work_.notify_one();
}

Async::Task<std::optional<QByteArray>> StorageFileEventListener::CopyLogAsync(LogIdentifier identifier) {
    const Async::Completion<std::optional<QByteArray>> copy;
    Ask([this, copy, identifier](const std::exception_ptr& failure) {
        if (failure) return void(copy.Fail(failure));
        QFile file(Find(identifier).value_or(QString()));
        copy.Set(file.open(QFile::ReadOnly) ? std::optional(file.readAll()) : std::nullopt);
    });
    return copy.Awaited();
}

std::optional<QString> StorageFileEventListener::Find(LogIdentifier identifier) const {
    const auto name = GetLog(identifier);
    return name ? file_.Find(*name) : std::nullopt;
}

void StorageFileEventListener::Close() {
    {
        std::scoped_lock lock(mutex_);
        isClosing_ = true;
    }
    work_.notify_one();
    room_.notify_all();
    if (thread_.joinable()) thread_.join();
    if (sink_) sink_->Close();
}

}  // namespace TavuNet
