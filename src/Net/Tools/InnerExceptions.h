#pragma once

#include <exception>

namespace TavuNet {

/// Whether the first `Wanted` among the exception and its inner exceptions meets `condition`.
template <class Wanted, class Condition>
bool HasInside(std::exception_ptr exception, Condition condition) {
    while (exception) {
        try {
            std::rethrow_exception(exception);
        } catch (const std::exception& error) {
            if (const auto* wanted = dynamic_cast<const Wanted*>(&error)) return condition(*wanted);
            const auto* outer = dynamic_cast<const std::nested_exception*>(&error);
            exception = outer ? outer->nested_ptr() : nullptr;
        } catch (...) {
            return false;
        }
    }
    return false;
}

}  // namespace TavuNet
