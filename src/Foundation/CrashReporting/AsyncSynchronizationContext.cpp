#include "AsyncSynchronizationContext.h"

#include "UnhandledErrors.h"

#include <Async/Home.h>

namespace Tavu::AsyncSynchronizationContext {

void Register() {
    if (!Async::Home::IsDeclared())
        throw std::logic_error("Ensure a synchronization context exists before calling this method.");
    if (Async::Home::ReportsFailures()) return;
    Async::Home::ReportFailures(&UnhandledErrors::LogUnobserved);
}

}  // namespace Tavu::AsyncSynchronizationContext
