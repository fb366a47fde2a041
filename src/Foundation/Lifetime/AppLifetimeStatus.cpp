#include "AppLifetimeStatus.h"

#include <Net/Tracing/Log.h>

namespace Tavu {

using TavuNet::Log;
using TavuNet::TavuEventLevel;

bool AppLifetimeStatus::IsSuspendingAndNotInExtendedExecution() const {
    const Sources sources = Get();
    return sources.application.stop_requested() && !sources.isInExtendedExecution;
}

void AppLifetimeStatus::OnSuspending(ExtendedExecution extendedExecution) {
    {
        std::scoped_lock lock(mutex_);
        sources_.isInExtendedExecution = extendedExecution == ExtendedExecution::Granted;
    }
    if (extendedExecution == ExtendedExecution::Denied) Get().extendedExecution.request_stop();
    Get().application.request_stop();
}

void AppLifetimeStatus::OnSuspendingAfterExtendedExecution() { OnSuspending(ExtendedExecution::Denied); }

void AppLifetimeStatus::OnResuming() {
    Sources last;
    {
        std::scoped_lock lock(mutex_);
        last = std::exchange(sources_, {});
    }
    last.application.request_stop();
    last.extendedExecution.request_stop();
}

void AppLifetimeStatus::OnTaskCanceled(const QString& task, const QString& reason) {
    Log("AppLifetimeStatus").Crumb(TavuEventLevel::Verbose, "{0} background task canceled. Reason: {1}", task, reason);
    Get().application.request_stop();
}

void AppLifetimeStatus::OnTaskCompleted(const QString& task) {
    Log("AppLifetimeStatus").Crumb(TavuEventLevel::Verbose, "{0} background task completed", task);
    Get().application.request_stop();
}

}  // namespace Tavu
