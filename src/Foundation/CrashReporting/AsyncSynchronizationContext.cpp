#include "AsyncSynchronizationContext.h"

#include <Async/Home.h>
#include <Net/Tracing/CrashReportHelper.h>

namespace Tavu::AsyncSynchronizationContext {

void Register() {
    if (!Async::Home::IsDeclared())
        throw std::logic_error("Ensure a synchronization context exists before calling this method.");
    if (Async::Home::ReportsFailures()) return;
    Async::Home::ReportFailures(
        [](const std::exception_ptr& failure) { TavuNet::CrashReportHelper::LogException(failure); });
}

}  // namespace Tavu::AsyncSynchronizationContext
