#pragma once

#include <exception>
#include <string>
#include <vector>

namespace Platform {

/// What can be said of an exception after it was caught.
struct ExceptionFacts {
    std::string type;  ///< with its namespace, "TavuNet::TavuException"
    std::string message;
    std::string stackTrace;  ///< a line a function, the throwing one first: "   at Net.TavuClient.Send(int)"
    std::string module;      ///< the program or library that threw
};

/// A large program takes milliseconds to find the names of the functions in one.
enum class StackTraces { LeftOut, Included };

/// The exception and the inner ones that it carries (`std::nested_exception`), outermost first. Never empty for an
/// exception. Stack traces are those of the latest throws in this process; an older one is empty.
std::vector<ExceptionFacts> Describe(const std::exception_ptr& exception,
                                     StackTraces stackTraces = StackTraces::Included);

/// The name without its namespaces.
std::string ShortTypeName(const std::string& type);

}  // namespace Platform
