/*
 * Finds the bounding box of the black pixels in a 1-bit picture. One pass goes down the rows and
 * widens a shared box byte by byte. With the noise filter a byte counts only if the pixels around
 * it are dense along the rows; failing that, its columns are tested singly. The column words are
 * read afresh at every eighth row, before the rows that use them are searched.
 */
#include "render/view/ink_box.h"

#include <algorithm>
#include <bit>

namespace {

constexpr int kBandRows = 8, kWindowRows = 24;

/// Neighbouring lines of 24 pixels: dense when they have much in common.
bool IsDense(uint32_t before, uint32_t at, uint32_t after) {
    // The middle line must share more than 12 of 24 pixels with one neighbour and at least one
    // with the other, and together the three must cover more than 15. Three equal runs of 14
    // pixels fail on the last count, runs of 16 pass.
    const int first = std::popcount(before & at), second = std::popcount(at & after);
    return ((first > 12 && second > 0) || (second > 12 && first > 0)) && std::popcount(before | at | after) > 15;
}

class InkSearch {
public:
    InkSearch(const DeviceBitmap& picture, bool noiseFilter)
        : m_picture(picture), m_noiseFilter(noiseFilter), m_bytes((picture.Width() + 7) / 8),
          m_box{picture.Width() + picture.Height(), picture.Width() + picture.Height(), 0, 0} {}

    std::optional<InkBox> Run() {
        for (int y = 0; y < m_picture.Height(); ++y) {
            if (m_noiseFilter && y % kBandRows == 0) ReadColumns(y);
            SearchRow(y);
        }
        if (m_box.minX > m_box.maxX || m_box.minY > m_box.maxY) return std::nullopt;
        m_box.left = std::max(static_cast<float>(m_box.minX) - 0.5f, 0.0f);
        m_box.top = std::max(static_cast<float>(m_box.minY) - 0.5f, 0.0f);
        m_box.right = std::min(static_cast<float>(m_box.maxX) + 0.5f, static_cast<float>(m_picture.Width()));
        m_box.bottom = std::min(static_cast<float>(m_box.maxY) + 0.5f, static_cast<float>(m_picture.Height()));
        return m_box;
    }

private:
    /// Without the padding of the last byte.
    uint8_t Byte(const uint8_t* row, int at) const {
        // A row 20 pixels wide has 3 bytes, and the low 4 bits of the third are cleared; set
        // padding bits would otherwise count as ink.
        const int spare = at == m_bytes - 1 ? m_bytes * 8 - m_picture.Width() : 0;
        return static_cast<uint8_t>(row[at] >> spare << spare);
    }

    /// Each column of the 24 rows from this one on.
    void ReadColumns(int top) {
        m_columns.assign(static_cast<size_t>(m_bytes) * 8, 0);
        for (int y = top; y < std::min(top + kWindowRows, m_picture.Height()); ++y) {
            const uint8_t* const row = m_picture.Row(y);
            for (int k = 0; k < m_bytes; ++k)
                for (unsigned ink = Byte(row, k); ink != 0; ink &= ink - 1)
                    m_columns[static_cast<size_t>(k * 8 + 7 - std::countr_zero(ink))] |= 1u << (y - top);
        }
    }

    bool IsRowDense(int y, int k) const {
        if (m_bytes <= 2) return false;
        const int from = std::min(k, m_bytes - 3);
        const auto pixels = [&](int line) {
            const uint8_t* const row = m_picture.Row(line);
            return uint32_t{Byte(row, from)} << 16 | uint32_t{Byte(row, from + 1)} << 8 | Byte(row, from + 2);
        };
        return IsDense(pixels(y - 1), pixels(y), pixels(y + 1));
    }
    bool IsColumnDense(int x) const {
        const size_t from = std::min(static_cast<size_t>(x), m_columns.size() - 3);
        return IsDense(m_columns[from], m_columns[from + 1], m_columns[from + 2]);
    }

    void SearchRow(int y) {
        // The density test reads the rows above and below, so the first and last row take the
        // pixels of their inner neighbour, yet are entered under their own y.
        const int searched = std::clamp(y, 1, m_picture.Height() - 2);
        const uint8_t* const row = m_picture.Row(searched);
        for (int k = 0; k < m_bytes; ++k) {
            const uint8_t ink = Byte(row, k);
            if (ink == 0) continue;
            const int first = k * 8 + std::countl_zero(ink), last = k * 8 + 7 - std::countr_zero(ink);
            if (!m_noiseFilter || IsRowDense(searched, k)) {
                Add(first, last, y, y + 1);
                continue;
            }
            // An upright stroke a few pixels wide can't share more than 12 pixels along a row, but
            // its columns can, so they are tried one by one.
            for (int x = first; x <= last; ++x)
                if (IsColumnDense(x)) Add(x, x + 1, y, y);
        }
    }

    void Add(int left, int right, int top, int bottom) {
        m_box.minX = std::min(m_box.minX, left);
        m_box.maxX = std::max(m_box.maxX, right);
        m_box.minY = std::min(m_box.minY, top);
        m_box.maxY = std::max(m_box.maxY, bottom);
    }

    const DeviceBitmap& m_picture;
    const bool m_noiseFilter;
    const int m_bytes;  // of a row
    std::vector<uint32_t> m_columns;
    InkBox m_box;
};

}  // namespace

std::optional<InkBox> NoWhiteImageRect(const DeviceBitmap& picture, bool noiseFilter) {
    // SearchRow clamps to 1 up to height - 2, a range that exists only from three rows on.
    if (picture.BitsPerPixel() != 1 || picture.Height() < 3) return std::nullopt;
    return InkSearch(picture, noiseFilter).Run();
}
