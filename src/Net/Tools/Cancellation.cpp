#include "Cancellation.h"

#include <Net/TavuException.h>

namespace TavuNet {

namespace {

bool HasCancellationInside(const std::nested_exception& outer) {
    if (!outer.nested_ptr()) return false;
    try {
        outer.rethrow_nested();
    } catch (const Async::OperationCanceled&) {
        return true;
    } catch (const std::nested_exception& inner) {
        return HasCancellationInside(inner);
    } catch (...) {
        return false;
    }
}

}  // namespace

bool IsOperationCanceledException(const std::exception_ptr& exception) {
    try {
        std::rethrow_exception(exception);
    } catch (const Async::OperationCanceled&) {
        return true;
    } catch (const TavuException& error) {
        return HasCancellationInside(error);
    } catch (...) {
        return false;
    }
}

bool IsTimeoutException(const std::exception_ptr& exception) {
    try {
        std::rethrow_exception(exception);
    } catch (const TavuException& error) {
        try {
            if (error.nested_ptr()) error.rethrow_nested();
        } catch (const TimeoutException&) {
            return true;
        } catch (...) {
        }
    } catch (...) {
    }
    return false;
}

}  // namespace TavuNet
