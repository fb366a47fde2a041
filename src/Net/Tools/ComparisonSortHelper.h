#pragma once

#include <compare>
#include <functional>
#include <type_traits>

/// Steps of a comparison for sorting, where "less" means that `first` is preferred. The first step that is not equal
/// decides:
///
///     if (const auto order = PreferTrue(first, second, &TavuConnection::IsSecure); order != 0) return order;
///     return PreferLower(first, second, &TavuConnection::Latency);
namespace TavuNet::ComparisonSortHelper {

/// `predicate` takes a candidate, or a candidate and its rival.
template <class T, class Predicate>
std::partial_ordering PreferTrue(const T& first, const T& second, Predicate predicate) {
    if constexpr (std::is_invocable_v<Predicate, const T&, const T&>)
        return bool(std::invoke(predicate, second, first)) <=> bool(std::invoke(predicate, first, second));
    else return bool(std::invoke(predicate, second)) <=> bool(std::invoke(predicate, first));
}

template <class T, class Key>
std::partial_ordering PreferLower(const T& first, const T& second, Key key) {
    static_assert(!std::is_same_v<std::decay_t<std::invoke_result_t<Key, const T&>>, bool>, "that is PreferTrue");
    return std::compare_partial_order_fallback(std::invoke(key, first), std::invoke(key, second));
}

template <class T, class Key>
std::partial_ordering PreferHigher(const T& first, const T& second, Key key) {
    return PreferLower(second, first, key);
}

}  // namespace TavuNet::ComparisonSortHelper
