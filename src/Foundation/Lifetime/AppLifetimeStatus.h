#pragma once

#include <Platform/Process/ProcessWide.h>

#include <QString>

#include <mutex>
#include <stop_token>

namespace Tavu {

enum class ExtendedExecution { Denied, Granted };

/// The life cycle of this process, as stop tokens for its work. Any thread may ask; only the application core and the
/// host of the background tasks report changes.
///
///     co_await RefreshAsync(AppLifetimeStatus::Current()->CancellationToken());
///
/// A token stays stopped after the application resumes: work that began before a suspension does not go on after it.
class AppLifetimeStatus : public Platform::ProcessWide<AppLifetimeStatus> {
public:
    /// Stops when the application is suspended, or a background task is over.
    std::stop_token CancellationToken() const { return Get().application.get_token(); }
    /// For work that a suspension waits for, such as sync and uploads: stops when that wait is over.
    std::stop_token ExtendedExecutionCancellationToken() const { return Get().extendedExecution.get_token(); }

    bool IsSuspending() const { return CancellationToken().stop_requested(); }
    bool IsSuspendingAndNotInExtendedExecution() const;

    void OnSuspending(ExtendedExecution extendedExecution);
    void OnSuspendingAfterExtendedExecution();
    void OnResuming();
    void OnTaskCanceled(const QString& task, const QString& reason);
    void OnTaskCompleted(const QString& task);

private:
    struct Sources {
        std::stop_source application;
        std::stop_source extendedExecution;
        bool isInExtendedExecution = false;
    };

    Sources Get() const {
        std::scoped_lock lock(mutex_);
        return sources_;
    }

    mutable std::mutex mutex_;
    Sources sources_;
};

}  // namespace Tavu
