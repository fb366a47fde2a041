#include "Cancellation.h"

#include "InnerExceptions.h"

#include <Net/TavuException.h>

namespace TavuNet {

bool IsOperationCanceledException(const std::exception_ptr& exception) {
    try {
        std::rethrow_exception(exception);
    } catch (const Async::OperationCanceled&) {
        return true;
    } catch (const TavuException& error) {
        return IsOrComesOf<Async::OperationCanceled>(error.nested_ptr());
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
