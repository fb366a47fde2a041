#include "UnhandledErrors.h"

#include <Net/Tools/Cancellation.h>
#include <Net/Tracing/CrashReportHelper.h>
#include <Net/Tracing/ExceptionText.h>
#include <Net/Tracing/Log.h>
#include <Platform/Process/Exceptions.h>

#include <unistd.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <stdexcept>

namespace Tavu::UnhandledErrors {

namespace {

/// After this time the process ends without a report: the thread that failed may hold a lock that the log or the report
/// needs.
constexpr unsigned secondsToReport = 10;

std::exception_ptr WhatHappened() {
    if (auto exception = std::current_exception()) return exception;
    try {
        throw std::logic_error("Something ended the process without an exception.");
    } catch (...) {
        return std::current_exception();
    }
}

void Report(const std::exception_ptr& exception) {
    TavuNet::TavuTrace::SetTemporaryOverrideLevel(TavuNet::TavuEventLevel::Verbose);
    std::string text, stackTrace;
    for (const auto& link : Platform::Describe(exception)) {
        text += (text.empty() ? "" : " ---> ") + link.type + ": " + link.message;
        stackTrace += link.type + "\n" + link.stackTrace;
    }
    TavuNet::Log("UnhandledErrors")
        .Error("Unhandled {0}: {1}\r\n{2}\r\nStack trace:\r\n{3}", TavuNet::GetInnerExceptionChainText(exception),
               TavuNet::GetMessage(exception), text, stackTrace);
    TavuNet::CrashReportHelper::LogLastException(exception);
    TavuNet::TavuTrace::FlushNow(std::chrono::seconds(2));
}

}  // namespace

void Register() {
    std::set_terminate([] { EndProcess(WhatHappened()); });
}

void LogUnobserved(const std::exception_ptr& exception) {
    if (TavuNet::IsOperationCanceledException(exception)) return;
    TavuNet::CrashReportHelper::LogException(exception);  // before the line below becomes a breadcrumb of this report
    TavuNet::Log("UnhandledErrors")
        .Error("Unobserved {0}: {1}\n{2}", TavuNet::GetInnerExceptionChainText(exception),
               TavuNet::GetMessage(exception), Platform::Describe(exception).front().stackTrace);
}

void EndProcess(const std::exception_ptr& exception) noexcept {
    static std::atomic_flag isEnding;
    while (isEnding.test_and_set()) pause();  // the first failure is the one to report
    std::signal(SIGALRM, SIG_DFL);
    alarm(secondsToReport);
    try {
        Report(exception);
    } catch (...) {  // reporting has failed, too
    }
    std::_Exit(EXIT_FAILURE);
}

}  // namespace Tavu::UnhandledErrors
