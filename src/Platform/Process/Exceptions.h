#pragma once

#include <exception>
#include <string>
#include <vector>

namespace Platform {

/// What can be found out about an exception after it was caught.
struct ExceptionFacts {
    std::string type;  ///< with its namespace, "TavuNet::TavuException"
    std::string message;
    std::string stackTrace;  ///< one line for each function, the throwing one first: "   at Net.TavuClient.Send(int)"
    std::string module;      ///< the program or library that threw
};

/// Finding the names of the functions in a stack trace takes milliseconds in a large program.
enum class StackTraces { LeftOut, Included };

/// The exception and the inner ones that it carries (`std::nested_exception`), outermost first. Never empty for an
/// exception. Stack traces are those of the latest throws in this process; an older one is empty.
std::vector<ExceptionFacts> Describe(const std::exception_ptr& exception,
                                     StackTraces stackTraces = StackTraces::Included);

/// The name without its namespaces.
std::string ShortTypeName(const std::string& type);

}  // namespace Platform
