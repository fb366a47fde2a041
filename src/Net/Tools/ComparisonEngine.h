#pragma once

#include <Net/Tracing/Invariant.h>

#include <algorithm>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

namespace TavuNet {

/// Chooses the best of several candidates. Only those that meet every required criterion qualify. Among them, each
/// optional criterion outweighs all later ones together. The earlier of two equal candidates wins.
///
///     ComparisonEngine<ServerPtr>{.items = servers,
///                                 .requiredCriteria = {&CanTranscode},
///                                 .orderedOptionalCriteria = {&IsLocal, &IsOwned}}.Choose()
template <class T>
struct ComparisonEngine {
    using Criterion = std::function<bool(const T&)>;

    std::vector<T> items;
    std::vector<Criterion> requiredCriteria;
    std::vector<Criterion> orderedOptionalCriteria;  ///< at most 64

    /// An empty `T` when no candidate qualifies.
    T Choose() const {
        Invariant::Assert(!requiredCriteria.empty() || !orderedOptionalCriteria.empty(), "No criterion to choose by");
        Invariant::Assert(orderedOptionalCriteria.size() <= 64, "At most 64 optional criteria count");
        T chosen{};
        std::optional<std::uint64_t> best;
        for (const T& item : items) {
            const auto holds = [&](const Criterion& criterion) { return criterion(item); };
            if (!std::ranges::all_of(requiredCriteria, holds)) continue;
            std::uint64_t score = 0;
            for (const Criterion& criterion : orderedOptionalCriteria) score = score << 1 | holds(criterion);
            if (best && score <= *best) continue;
            best = score;
            chosen = item;
        }
        return chosen;
    }
};

}  // namespace TavuNet
