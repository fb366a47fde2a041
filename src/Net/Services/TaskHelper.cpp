#include "TaskHelper.h"

#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>

namespace TavuNet {

namespace {

std::optional<Async::Home> dispatcher;
thread_local bool isDispatcherThread = false;

}  // namespace

void TaskHelper::SetSynchronizationContext() {
    dispatcher = Async::Home::Current();
    isDispatcherThread = true;
}

bool TaskHelper::HasDispatcherThreadAccess() { return isDispatcherThread; }

void TaskHelper::PostOnDispatcher(std::function<void()> action, std::source_location caller) {
    Dispatcher().Post([action = std::move(action), caller] {
        try {
            action();
        } catch (...) {
            LeaveBreadCrumb("PostOnDispatcher", std::current_exception(), caller);
            throw;
        }
    });
}

Async::Home TaskHelper::Dispatcher() {
    if (!dispatcher) throw std::logic_error("synchronizationContext");
    return *dispatcher;
}

void TaskHelper::LeaveBreadCrumb(std::string_view operation, const std::exception_ptr& failure,
                                 const std::source_location& caller) {
    if (IsOperationCanceledException(failure)) return;
    CrashReportHelper::LeaveBreadCrumb(fmt::format("TaskHelper.{0} - Unhandled {1}: {2} (line {3})", operation,
                                                   GetInnerExceptionChainText(failure), GetMessage(failure),
                                                   caller.line()));
}

}  // namespace TavuNet
