#include "SmartRefresh.h"

namespace Tavu::Detail {

std::vector<bool> FindSettled(const std::vector<int>& rows, std::optional<std::size_t> center) {
    const auto mayStay = [&](std::size_t i) {
        return rows[i] != isNew && (!center || i == *center || (i < *center) == (rows[i] < rows[*center]));
    };
    if (center && rows[*center] == isNew) center.reset();

    // The longest increasing subsequence: of all those with n + 1 elements, `ends[n]` is the end of the one that ends
    // lowest.
    std::vector<std::size_t> ends;
    std::vector<std::size_t> previous(rows.size());
    for (std::size_t i = 0; i < rows.size(); ++i) {
        if (!mayStay(i)) continue;
        const auto end = std::ranges::lower_bound(ends, rows[i], {}, [&](std::size_t place) { return rows[place]; });
        if (end != ends.begin()) previous[i] = *std::prev(end);
        if (end == ends.end()) ends.push_back(i);
        else *end = i;
    }

    std::vector<bool> isSettled(rows.size());
    if (ends.empty()) return isSettled;
    for (std::size_t i = ends.back(), left = ends.size(); left > 0; i = previous[i], --left) isSettled[i] = true;
    return isSettled;
}

}  // namespace Tavu::Detail
