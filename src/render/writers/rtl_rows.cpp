/*
 * Codes raster rows by run lengths or by their difference to the row before, and wraps them in
 * transfer commands. RtlRowCoder::Add picks the method, falls back to the plain bytes when coding
 * gains nothing, and keeps for each plane the row that the printer holds, on which the next
 * difference rests.
 */
#include "render/writers/rtl_rows.h"

#include <algorithm>
#include <cstring>

#include "platform/text.h"

bool CodePackBits(std::span<const uint8_t> row, bool zeroIsWhite, std::vector<uint8_t>& coded) {
    constexpr size_t kLongest = 128;
    coded.clear();
    if (zeroIsWhite && std::ranges::all_of(row, [](uint8_t byte) { return byte == 0; })) return true;
    for (size_t at = 0; at < row.size();) {
        size_t run = 1;
        const auto goesOn = [&](size_t more) {
            // Comparing the row with itself shifted by one byte tells whether the next bytes all
            // repeat the one before. Steps of eight come first for speed, then single ones.
            return run + more <= kLongest && at + run + more <= row.size() &&
                   std::memcmp(&row[at + run], &row[at + run - 1], more) == 0;
        };
        while (goesOn(8)) run += 8;
        while (goesOn(1)) ++run;
        if (run > 1) {
            // A run of n is coded as 1 - n in one byte: five equal bytes give -4, stored as 252,
            // then the byte.
            coded.push_back(static_cast<uint8_t>(1 - static_cast<int>(run)));
            coded.push_back(row[at]);
        } else {
            // Literal bytes go on until two equal ones follow: 1, 2, 3, 3 gives a literal of two,
            // then a run of two.
            while (run < kLongest && at + run < row.size() &&
                   (at + run + 1 == row.size() || row[at + run] != row[at + run + 1]))
                ++run;
            coded.push_back(static_cast<uint8_t>(run - 1));
            coded.insert(coded.end(), row.begin() + static_cast<ptrdiff_t>(at),
                         row.begin() + static_cast<ptrdiff_t>(at + run));
        }
        if (coded.size() >= row.size()) return false;
        at += run;
    }
    return true;
}

bool CodeDeltaRow(std::span<uint8_t> row, std::span<const uint8_t> before, int tolerance, std::vector<uint8_t>& coded) {
    constexpr size_t kMostReplaced = 8, kShortOffset = 31, kLongOffset = 255;
    coded.clear();
    const auto changes = [&](size_t i) {
        const int difference = std::abs(row[i] - before[i]);
        // A byte that turns to 255 is sent however small the difference, so the tolerance never
        // tints white.
        return difference > tolerance || (difference != 0 && row[i] == 255);
    };
    for (size_t at = 0, last = 0; at < row.size();) {
        if (!changes(at)) {
            row[at] = before[at];
            ++at;
            continue;
        }
        size_t count = 1;
        while (count < kMostReplaced && at + count < row.size() && changes(at + count)) ++count;
        size_t offset = at - last;
        // Count less one in the upper three bits, offset in the lower five: 3 bytes after a gap of
        // 4 give 2 << 5 | 4 = 68.
        coded.push_back(static_cast<uint8_t>((count - 1) << 5 | std::min(offset, kShortOffset)));
        if (offset >= kShortOffset) {
            // An offset of 300 is coded as 31, 255, 14. A last byte below 255 ends it, even if it
            // is 0.
            for (offset -= kShortOffset; offset >= kLongOffset; offset -= kLongOffset) coded.push_back(kLongOffset);
            coded.push_back(static_cast<uint8_t>(offset));
        }
        coded.insert(coded.end(), row.begin() + static_cast<ptrdiff_t>(at),
                     row.begin() + static_cast<ptrdiff_t>(at + count));
        if (coded.size() >= row.size()) return false;
        last = at += count;
    }
    return true;
}

void RtlRowCoder::Add(std::span<uint8_t> row, size_t plane, int tolerance) {
    std::vector<uint8_t>& before = m_before[plane];
    int method = !before.empty() && m_deltas ? 3 : 2;
    // CodeDeltaRow alters the row even when it gives up, so the fallback needs this copy.
    m_original.assign(row.begin(), row.end());
    const bool shorter =
        method == 3 ? CodeDeltaRow(row, before, tolerance, m_coded) : CodePackBits(row, m_zeroIsWhite, m_coded);
    if (!shorter) {
        method = 0;
        std::ranges::copy(m_original, row.begin());
        m_coded = m_original;
    }
    // Keeps the row with its tolerated deviations, so that they can't add up from row to row.
    before.assign(row.begin(), row.end());
    m_output += "\x1B*b";
    if (method != m_method) m_output += Format("%dm", m_method = method);
    m_output += Format("%zu%c", m_coded.size(), plane + 1 < m_before.size() ? 'V' : 'W');
    m_output.append(m_coded.begin(), m_coded.end());
}
