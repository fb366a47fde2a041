#pragma once

#include <exception>
#include <string>

namespace TavuNet {

/// The type names of an exception and its inner ones, outermost first: "TavuException->TimeoutException".
std::string GetInnerExceptionChainText(const std::exception_ptr& exception);

/// The message of the exception alone.
std::string GetMessage(const std::exception_ptr& exception);

/// Both, for the log: "TavuException->TimeoutException: no answer".
std::string GetTypesAndMessage(const std::exception_ptr& exception = std::current_exception());

}  // namespace TavuNet
