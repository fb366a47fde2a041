#pragma once

namespace Tavu {

/// What comes after the last item of a play queue.
enum class RepeatType { Next = -1, None = 0, One = 1, All = 2 };

}  // namespace Tavu
