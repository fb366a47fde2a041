#include "TavuTrace.h"

#include "CrashReportHelper.h"
#include "LogIdentifier.h"
#include "StorageFileEventListener.h"

#include <Async/Cancellation.h>
#include <Net/TavuException.h>

namespace TavuNet {

namespace {

/// Made once and never deleted: other threads still write while the process ends.
std::atomic<StorageFileEventListener*> listener = nullptr;

StorageFileEventListener& Listener() {
    if (!listener) throw TavuException(QStringLiteral("The log was not initialized"));
    return *listener;
}

}  // namespace

std::string_view GetUpperName(TavuEventLevel level) {
    switch (level) {
        case TavuEventLevel::Verbose: return "VERBOSE";
        case TavuEventLevel::Debug: return "DEBUG";
        case TavuEventLevel::Info: return "INFO";
        case TavuEventLevel::Warning: return "WARNING";
        case TavuEventLevel::Error: return "ERROR";
        case TavuEventLevel::Off: break;
    }
    return "OFF";
}

void TavuTrace::Initialize(LogIdentifier identifier, TavuEventLevel level, std::shared_ptr<ITraceSink> sink) {
    static std::once_flag once;
    std::call_once(once, [&] {
        listener = new StorageFileEventListener(identifier, std::move(sink));
        EnableListener();
    });
    SetDefaultLevel(level);
}

void TavuTrace::Close() {
    if (listener) listener.load()->Close();
}

void TavuTrace::Error(std::string_view message) {
    CrashReportHelper::LeaveBreadCrumb(message);
    Trace(TavuEventLevel::Error, message);
}

void TavuTrace::Write(TavuEventLevel level, std::string message) {
    if (auto* const log = listener.load()) log->OnEventWritten(level, std::move(message));
}

std::string TavuTrace::Format(fmt::string_view format, fmt::format_args arguments) {
    try {
        return fmt::vformat(format, arguments);
    } catch (const std::exception&) {
        return {format.data(), format.size()};
    }
}

void TavuTrace::SetDefaultLevel(TavuEventLevel level) {
    if (defaultLevel_.exchange(level) != level && listener) listener.load()->Enable(level);
}

void TavuTrace::SetTemporaryOverrideLevel(TavuEventLevel level) {
    if (temporaryOverrideLevel_.exchange(level) != level) EnableListener();
}

void TavuTrace::EnableListener() {
    if (listener) listener.load()->Enable(Level());
}

Async::Task<> TavuTrace::FlushAsync() {
    if (listener) co_await Listener().FlushAsync();
}

bool TavuTrace::FlushNow(std::chrono::milliseconds limit) { return !listener || Listener().FlushNow(limit); }

Async::Task<QString> TavuTrace::GetStorageFolderAsync() { return Async::RunInBackground(&LogFile::Folder); }

Async::Task<std::optional<LockedLogFile>> TavuTrace::GetLockedLogFileAsync(LogIdentifier identifier) {
    co_return co_await Listener().GetLockedLogFileAsync(identifier);
}

Async::Task<std::optional<QByteArray>> TavuTrace::CopyLogAsync(LogIdentifier identifier) {
    co_return co_await Listener().CopyLogAsync(identifier);
}

}  // namespace TavuNet
