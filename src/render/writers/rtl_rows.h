#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// Rows of RTL raster pictures. Each coder gives false when the row wouldn't become shorter; it is then sent as it is.

/// Runs of equal bytes (method 2). A row of zeros takes nothing where they are white: what is missing stays paper.
bool CodePackBits(std::span<const uint8_t> row, bool zeroIsWhite, std::vector<uint8_t>& coded);
/// The difference to the row before (method 3). Bytes that differ by no more than the tolerance count as equal; `row`
/// becomes what the printer then has. White stays white.
bool CodeDeltaRow(std::span<uint8_t> row, std::span<const uint8_t> before, int tolerance, std::vector<uint8_t>& coded);

/// The rows of one picture as transfer commands. Each belongs to a place that is coded by itself: a whole row, or one
/// of its bit planes.
class RtlRowCoder {
public:
    RtlRowCoder(std::string& output, size_t planes, bool deltas, bool zeroIsWhite)
        : m_output(output), m_before(planes), m_deltas(deltas), m_zeroIsWhite(zeroIsWhite) {}
    /// `row` may change. The last plane of a row ends it.
    void Add(std::span<uint8_t> row, size_t plane = 0, int tolerance = 0);

private:
    std::string& m_output;
    std::vector<std::vector<uint8_t>> m_before;
    std::vector<uint8_t> m_coded, m_original;
    const bool m_deltas, m_zeroIsWhite;
    int m_method = -1;
};
