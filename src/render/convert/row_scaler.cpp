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

// Over whole rows, on all of a large scan: simple loops that the compiler makes wide.

void Weigh(std::span<float> average, const uint8_t* row, float weight) {
    for (size_t i = 0; i < average.size(); ++i) average[i] = weight * row[i];
}
void AddWeighed(std::span<float> average, const uint8_t* row, float weight) {
    for (size_t i = 0; i < average.size(); ++i) average[i] += weight * row[i];
}
void Add(std::span<uint16_t> sum, const uint8_t* __restrict row) {
    for (size_t i = 0; i < sum.size(); ++i) sum[i] = static_cast<uint16_t>(sum[i] + row[i]);
}
void TakeSum(std::span<float> average, uint16_t* __restrict sum, float weight) {
    for (size_t i = 0; i < average.size(); ++i) {
        average[i] += weight * sum[i];
        sum[i] = 0;
    }
}
constexpr int kMostRows = 257;  // of 255 fit the sum

}  // namespace

RowScaler::RowScaler(IntSize from, IntSize to, const IntRect& part, int channels, Source source)
    : m_from(from),
      m_to(to),
      m_part(part),
      m_channels(static_cast<size_t>(channels)),
      m_source(std::move(source)),
      m_next(part.top) {
    if (part.IsEmpty()) return;
    for (int x = part.left; x < part.right; ++x) {
        const Cover cover = CoverOf(x, from.cx, to.cx);
        m_columns.push_back({cover.first, cover.last, static_cast<float>(cover.head), static_cast<float>(cover.tail)});
    }
    const int left = m_columns.front().first, right = m_columns.back().last + 1;
    for (Column& column : m_columns) column.first -= left, column.last -= left;
    m_left = static_cast<size_t>(left) * m_channels;
    m_average.resize(static_cast<size_t>(right - left) * m_channels);
    m_sum.resize(m_average.size());
}

int RowScaler::SkipRows() { return m_read = CoverOf(m_next, m_from.cy, m_to.cy).first; }

Status RowScaler::ReadRow() {
    auto row = m_source();
    if (!row) return row.Failure();
    m_row = row.Value() + m_left;
    ++m_read;
    return {};
}

void RowScaler::SumColumns(uint8_t* row) const {
    const float full = static_cast<float>(static_cast<double>(m_to.cx) / m_from.cx);
    for (const Column& column : m_columns)
        for (size_t c = 0; c < m_channels; ++c) {
            const float* pixel = m_average.data() + static_cast<size_t>(column.first) * m_channels + c;
            float value = column.head * *pixel;
            if (column.last > column.first) {
                float middle = 0;
                for (int x = column.first + 1; x < column.last; ++x) middle += *(pixel += m_channels);
                value += full * middle + column.tail * pixel[m_channels];
            }
            *row++ = static_cast<uint8_t>(std::min(value + 0.5f, 255.0f));
        }
}

Status RowScaler::Next(std::span<uint8_t> row) {
    const Cover cover = CoverOf(m_next++, m_from.cy, m_to.cy);
    while (m_read <= cover.first)
        if (const Status read = ReadRow(); !read) return read;
    if (m_from == m_to) {
        std::copy_n(m_row, m_average.size(), row.begin());
        return {};
    }
    const auto full = static_cast<float>(cover.full);
    Weigh(m_average, m_row, static_cast<float>(cover.head));
    for (int y = cover.first + 1; y <= cover.last; ++y) {
        if (const Status read = ReadRow(); !read) return read;
        if (y == cover.last) AddWeighed(m_average, m_row, static_cast<float>(cover.tail));
        else Add(m_sum, m_row);
        if ((y - cover.first) % kMostRows == 0) TakeSum(m_average, m_sum.data(), full);
    }
    if (cover.last > cover.first + 1) TakeSum(m_average, m_sum.data(), full);
    SumColumns(row.data());
    return {};
}
