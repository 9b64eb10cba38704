#include "render/convert/row_scaler.h"

#include <algorithm>
#include <cmath>

namespace {

/// The pixels that a new one covers, and how much of the first and last; together they weigh 1.
struct Cover {
    int first, last;
    double head, tail, full;
};
Cover CoverOf(int index, int from, int to) {
    const double scale = static_cast<double>(from) / to, start = index * scale, end = start + scale;
    const int first = std::min(static_cast<int>(start), from - 1);
    const int last = std::clamp(static_cast<int>(std::ceil(end - 1e-9)) - 1, first, from - 1);
    if (first == last) return {first, last, 1, 0, 0};
    const double head = first + 1 - start, tail = end - last, all = head + tail + (last - first - 1);
    return {first, last, head / all, tail / all, 1 / all};
}

}  // namespace

RowScaler::RowScaler(IntSize from, IntSize to, const IntRect& part, int channels, Source source)
    : m_from(from), m_to(to), m_part(part), m_channels(static_cast<size_t>(channels)), m_source(std::move(source)),
      m_row(static_cast<size_t>(from.cx) * m_channels), m_next(part.top) {
    m_sum.resize(static_cast<size_t>(part.Width()) * m_channels);
    for (int x = part.left; x < part.right; ++x) {
        const Cover cover = CoverOf(x, from.cx, to.cx);
        m_columns.push_back({cover.first, cover.last, static_cast<float>(cover.head), static_cast<float>(cover.tail)});
    }
}

int RowScaler::SkipRows() { return m_read = CoverOf(m_next, m_from.cy, m_to.cy).first; }

Status RowScaler::ReadRow() {
    if (const Status read = m_source(m_row); !read) return read;
    ++m_read;
    return {};
}

void RowScaler::AddRow(float weight) {
    const float full = static_cast<float>(static_cast<double>(m_to.cx) / m_from.cx);
    float* sum = m_sum.data();
    for (const Column& column : m_columns)
        for (size_t c = 0; c < m_channels; ++c, ++sum) {
            const uint8_t* pixel = m_row.data() + static_cast<size_t>(column.first) * m_channels + c;
            float value = column.head * *pixel;
            if (column.last > column.first) {
                int middle = 0;
                for (int x = column.first + 1; x < column.last; ++x) middle += *(pixel += m_channels);
                value += full * static_cast<float>(middle) + column.tail * pixel[m_channels];
            }
            *sum += weight * value;
        }
}

Status RowScaler::Next(std::span<uint8_t> row) {
    const Cover cover = CoverOf(m_next++, m_from.cy, m_to.cy);
    while (m_read <= cover.first)
        if (const Status read = ReadRow(); !read) return read;
    if (m_from == m_to) {
        std::copy_n(m_row.begin() + m_part.left * static_cast<ptrdiff_t>(m_channels), m_sum.size(), row.begin());
        return {};
    }
    std::ranges::fill(m_sum, 0.5f);
    AddRow(static_cast<float>(cover.head));
    for (int y = cover.first + 1; y <= cover.last; ++y) {
        if (const Status read = ReadRow(); !read) return read;
        AddRow(static_cast<float>(y == cover.last ? cover.tail : cover.full));
    }
    std::ranges::transform(m_sum, row.begin(),
                           [](float value) { return static_cast<uint8_t>(std::min(value, 255.0f)); });
    return {};
}
