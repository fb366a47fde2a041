#include "LogExceptionIfFaulted.h"

#include "CrashReportHelper.h"
#include "ExceptionText.h"

#include <Net/TavuException.h>
#include <Net/Tools/Cancellation.h>
#include <Net/Tools/InnerExceptions.h>
#include <Net/Tracing/Log.h>
#include <Platform/Process/Exceptions.h>

namespace TavuNet {

void Detail::LogUnobserved(const std::exception_ptr& exception, const std::source_location& caller) {
    if (IsOperationCanceledException(exception)) return;
    Log("Async::Task")
        .Error("Unobserved {0} at line {1}: {2}\n{3}", GetInnerExceptionChainText(exception), caller.line(),
               GetMessage(exception), Platform::Describe(exception).front().stackTrace);
    CrashReportTags tags{{"Source", "LogExceptionIfFaulted"}, {"Line Number", QString::number(caller.line())}};
    IsOrComesOf<TavuFileNotFoundException>(exception, [&](const auto& missing) {
        tags["Filename"] = missing.path;
        return true;
    });
    CrashReportHelper::LogException(exception, tags);
}

}  // namespace TavuNet
