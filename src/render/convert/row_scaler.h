#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "platform/gdi/geometry.h"
#include "platform/result.h"

/// Scales a picture while its rows come in, so that it never lies in memory whole. Every new pixel is the average of
/// what it covers.
class RowScaler {
public:
    /// The picture's next row from the top down, `channels` bytes a pixel. It has to stay until the next one is asked
    /// for.
    using Source = std::function<Result<const uint8_t*>()>;

    /// `part` is what is wanted of the picture when it has the size `to`.
    RowScaler(IntSize from, IntSize to, const IntRect& part, int channels, Source source);
    /// For sources that can leave out the rows above the part: how many.
    int SkipRows();
    /// The next row of the part.
    Status Next(std::span<uint8_t> row);

private:
    struct Column {
        int first, last;      // source pixels, the last one included
        float head, tail;     // how much of them counts
    };
    Status ReadRow();
    void SumColumns(uint8_t* row) const;

    const IntSize m_from, m_to;
    const IntRect m_part;
    const size_t m_channels;
    const Source m_source;
    std::vector<Column> m_columns;
    size_t m_left = 0;             // the first byte that is needed of a row
    std::vector<float> m_average;  // of the rows that the new one covers, from there on
    std::vector<uint16_t> m_sum;   // of those that count in full
    const uint8_t* m_row = nullptr;  // the last one read
    int m_read = 0;                // rows read
    int m_next;                    // row of the new picture
};
