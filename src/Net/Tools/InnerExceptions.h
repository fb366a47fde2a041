#pragma once

#include <exception>

namespace TavuNet {

/// Looks for the first exception of type `Wanted` among `failure` and its inner exceptions. True when there is one that
/// meets `condition`.
template <class Wanted, class Condition>
bool IsOrComesOf(const std::exception_ptr& failure, const Condition& condition) {
    if (!failure) return false;
    try {
        std::rethrow_exception(failure);
    } catch (const Wanted& found) {
        return condition(found);
    } catch (const std::nested_exception& outer) {
        return IsOrComesOf<Wanted>(outer.nested_ptr(), condition);
    } catch (...) {
        return false;
    }
}

/// Whether `failure` is of this type, or was caused by one that is.
template <class Wanted>
bool IsOrComesOf(const std::exception_ptr& failure) {
    return IsOrComesOf<Wanted>(failure, [](const Wanted&) { return true; });
}

}  // namespace TavuNet
