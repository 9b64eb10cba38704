#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

/// Pixels outside a bitmap that are gone through for the errors they hand on, so that the strips of a sheet meet.
constexpr int kDiffusionReach = 20000;

/// Error diffusion over three rows: what a pixel is too dark or too light goes to its neighbours in thirty-seconds, 5 4
/// 3 2 by distance, and nothing gets lost but at the edges.
template <class Entry>
class DitherErrors {
public:
    explicit DitherErrors(size_t pixels) : m_entries(pixels + 4), m_errors(3 * m_entries) {}

    int At(size_t x) const { return Row(0)[x + 2]; }
    /// True when pixels x to x + 7 carry no error.
    bool AreZero(size_t x) const {
        uint64_t words[sizeof(Entry)], any = 0;
        std::memcpy(words, Row(0) + x + 2, sizeof words);
        for (const uint64_t word : words) any |= word;
        return any == 0;
    }
    void Spread(size_t x, int error) {
        if (error == 0) return;
        const int a = (2 * error + 14) >> 5, b = (3 * error + 15) >> 5, c = (4 * error + 12) >> 5,
                  d = (5 * error + 15) >> 5;
        // The pixel itself is entry x + 2 of each row.
        Entry* row = Row(0) + x;
        Add(row[3], error - 2 * c - 2 * b - 4 * a - d), Add(row[4], b);
        row += m_entries;
        Add(row[0], a), Add(row[1], c), Add(row[2], d), Add(row[3], c), Add(row[4], a);
        row += m_entries;
        Add(row[1], a), Add(row[2], b), Add(row[3], a);
    }
    void NextRow() {
        std::copy(m_errors.begin() + Offset(1), m_errors.end(), m_errors.begin());
        std::fill(m_errors.begin() + Offset(2), m_errors.end(), Entry{0});
    }

    /// What the next two rows get; for the strip that follows.
    void Save(std::vector<Entry>& state) const { state.assign(m_errors.begin(), m_errors.begin() + Offset(2)); }
    void Load(const std::vector<Entry>& state) {
        if (state.size() == 2 * m_entries) std::copy(state.begin(), state.end(), m_errors.begin());
    }

private:
    static void Add(Entry& entry, int share) { entry = static_cast<Entry>(entry + share); }
    ptrdiff_t Offset(size_t row) const { return static_cast<ptrdiff_t>(row * m_entries); }
    Entry* Row(size_t row) { return m_errors.data() + row * m_entries; }
    const Entry* Row(size_t row) const { return m_errors.data() + row * m_entries; }

    size_t m_entries;
    std::vector<Entry> m_errors;
};
