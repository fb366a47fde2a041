#include "ExceptionText.h"

#include <Platform/Process/Exceptions.h>

#include <fmt/ranges.h>

#include <vector>

namespace TavuNet {

std::string GetInnerExceptionChainText(const std::exception_ptr& exception) {
    std::vector<std::string> names;
    for (const auto& link : Platform::Describe(exception, Platform::StackTraces::LeftOut))
        names.push_back(Platform::ShortTypeName(link.type));
    return fmt::format("{}", fmt::join(names, "->"));
}

std::string GetMessage(const std::exception_ptr& exception) {
    const auto chain = Platform::Describe(exception, Platform::StackTraces::LeftOut);
    return chain.empty() ? std::string() : chain.front().message;
}

std::string GetTypesAndMessage(const std::exception_ptr& exception) {
    return GetInnerExceptionChainText(exception) + ": " + GetMessage(exception);
}

}  // namespace TavuNet
