#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

/// Set bits in the columns [from, to) of a one-bit row.
inline int CountInk(const uint8_t* row, size_t from, size_t to) {
    if (from >= to) return 0;
    size_t byte = from / 8;
    const size_t last = (to - 1) / 8;
    const unsigned head = 0xFFu >> from % 8, tail = 0xFFu << (7 - (to - 1) % 8) & 0xFFu;
    if (byte == last) return std::popcount(row[byte] & head & tail);
    int count = std::popcount(row[byte++] & head) + std::popcount(row[last] & tail);
    for (; byte + 8 <= last; byte += 8) {
        uint64_t word;
        std::memcpy(&word, row + byte, 8);
        count += std::popcount(word);
    }
    for (; byte < last; ++byte) count += std::popcount(row[byte]);
    return count;
}

/// To the nearest, halves upwards; neither value is negative.
inline int DivideRounded(int64_t value, int64_t by) { return static_cast<int>((2 * value + by) / (2 * by)); }
