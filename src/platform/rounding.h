#pragma once

#include <limits>

/// Half away from zero: 2.5 gives 3, -2.5 gives -3. Saturates; no number gives 0.
inline int RoundToInt(double value) {
    const double moved = value > 0 ? value + 0.5 : value - 0.5;
    if (moved >= static_cast<double>(std::numeric_limits<int>::max())) return std::numeric_limits<int>::max();
    if (moved <= static_cast<double>(std::numeric_limits<int>::min())) return std::numeric_limits<int>::min();
    return value == value ? static_cast<int>(moved) : 0;
}
