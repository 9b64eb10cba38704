#pragma once

#include <cstdint>
#include <span>
#include <vector>

/// Codes one-bit rows (1 = black) by Group 4 (ITU-T T.6), most significant bit first. Every block starts below a white
/// row.
class FaxEncoder {
public:
    explicit FaxEncoder(int width);

    /// The row has (width + 7) / 8 bytes at least; bits behind the width don't matter.
    void AddRow(const uint8_t* row);
    /// Ends the block and gives its bytes; they stay until the next row is added.
    std::span<const uint8_t> Finish();

private:
    /// Columns where the colour changes, the first one from white to black; then the width, four times at least.
    void FindChanges(const uint8_t* row);
    void PutRun(int run, bool black);
    void Put(uint32_t code, int bits);
    void MakeRoom(size_t bytes);

    const int m_width;
    std::vector<int> m_changes, m_above;
    std::vector<uint8_t> m_bytes;
    size_t m_size = 0;     // of the coded bytes
    uint64_t m_bits = 0;   // not yet among them, in the highest places
    int m_free = 64;
    bool m_finished = false;
};
