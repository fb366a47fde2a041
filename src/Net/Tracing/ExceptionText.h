#pragma once

#include <exception>
#include <string>

namespace TavuNet {

/// The type names of an exception and its inner ones, outermost first: "TavuException->TimeoutException".
std::string GetInnerExceptionChainText(const std::exception_ptr& exception);

/// The message of the exception alone.
std::string GetMessage(const std::exception_ptr& exception);

/// Whether `failure` is of this type, or was caused by one that is.
template <class Exception>
bool IsOrComesOf(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const Exception&) {
        return true;
    } catch (const std::nested_exception& outer) {
        return outer.nested_ptr() && IsOrComesOf<Exception>(outer.nested_ptr());
    } catch (...) {
        return false;
    }
}

}  // namespace TavuNet
