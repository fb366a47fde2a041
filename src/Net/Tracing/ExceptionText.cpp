#include "ExceptionText.h"

#include "CrashReportHelper.h"

#include <Net/Tools/Cancellation.h>
#include <Platform/Exceptions.h>

#include <fmt/ranges.h>

#include <algorithm>
#include <iterator>

namespace TavuNet {

std::string GetInnerExceptionChainText(const std::exception_ptr& exception) {
    std::vector<std::string> names;
    for (const auto& link : Platform::Describe(exception)) names.push_back(Platform::ShortTypeName(link.type));
    return fmt::format("{}", fmt::join(names, "->"));
}

std::string GetInnerExceptionChainMessage(const std::exception_ptr& exception) {
    std::vector<std::string> messages;
    for (const auto& link : Platform::Describe(exception)) messages.push_back(link.message);
    return fmt::format("{}", fmt::join(messages, " | "));
}

std::string GetMessage(const std::exception_ptr& exception) {
    const auto chain = Platform::Describe(exception);
    return chain.empty() ? std::string() : chain.front().message;
}

void Detail::LogUnobserved(const std::exception_ptr& exception, const std::source_location& caller) {
    if (IsOperationCanceledException(exception)) return;
    TavuTrace::Error("[{0}] - Unobserved {1} at line {2}: {3}\n{4}", "Async::Task",
                     GetInnerExceptionChainText(exception), caller.line(), GetMessage(exception),
                     Platform::Describe(exception).front().stackTrace);
    CrashReportHelper::LogException(exception, {{QStringLiteral("Source"), QStringLiteral("LogExceptionIfFaulted")},
                                                {QStringLiteral("Line Number"), QString::number(caller.line())}});
}

}  // namespace TavuNet
