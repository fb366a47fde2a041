#pragma once

#include <ranges>
#include <vector>

namespace TavuNet {

/// Splits `items` into lists of `chunkSize`; the last holds the rest. Without items there is one empty list.
template <std::ranges::input_range Items>
auto Chunks(const Items& items, std::size_t chunkSize) {
    std::vector<std::vector<std::ranges::range_value_t<Items>>> chunks(1);
    for (const auto& item : items) {
        if (chunks.back().size() == chunkSize) chunks.emplace_back();
        chunks.back().push_back(item);
    }
    return chunks;
}

}  // namespace TavuNet
