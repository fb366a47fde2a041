#pragma once

namespace TavuNet {

/// What follows the last item of a play queue. Other players may report numbers that we don't know.
enum class RepeatType { Next = -1, None = 0, One = 1, All = 2 };

/// The mode to which the repeat button switches next.
constexpr RepeatType NextRepeatType(RepeatType repeat) {
    return repeat == RepeatType::All ? RepeatType::One : repeat == RepeatType::One ? RepeatType::None : RepeatType::All;
}

}  // namespace TavuNet
