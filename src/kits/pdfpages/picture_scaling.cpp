#include "kits/pdfpages/picture_scaling.h"

#include <algorithm>
#include <cstring>

namespace {

/// The pixels of a picture that fall on one of the scaled picture, along one side.
struct Span {
    Span(int at, int from, int to)
        : begin(static_cast<int>(to < from ? int64_t{at} * from / to : ((at + int64_t{1}) * from - 1) / to)),
          end(to < from ? static_cast<int>((at + int64_t{1}) * from / to) : begin + 1) {}
    int begin, end;
};

/// A place between two pixels.
struct Between {
    Between(int at, int from, int to)
        : first(static_cast<int>(int64_t{at} * from / to)),
          second(std::min(first + 1, from - 1)),
          share(static_cast<uint32_t>((int64_t{at} * from % to << 8) / to)) {}
    int first, second;
    uint32_t share;  // of the second, in 256
};

/// Some columns of the picture, a byte for each plane.
class Columns {
public:
    Columns(PictureRows& rows, const PictureSamples& samples, int begin, int end)
        : m_rows(rows), m_samples(samples), m_begin(begin), m_count(static_cast<size_t>(end - begin)) {
        if (samples.bits != 1) return;
        for (size_t byte = 0; byte < m_eight.size(); ++byte)
            for (size_t i = 0; i < 8; ++i) m_eight[byte][i] = samples.levels[byte >> (7 - i) & 1][0];
    }

    const uint8_t* Row(int y) {
        const uint8_t* const row = m_rows.Row(y);
        const size_t planes = static_cast<size_t>(m_samples.planes), begin = static_cast<size_t>(m_begin);
        if (m_samples.levels.empty()) return row + begin * planes;
        m_line.resize((m_count + 16) * planes);
        if (m_samples.bits == 1 && planes == 1) {
            for (size_t byte = begin / 8, to = 0; byte <= (begin + m_count - 1) / 8; ++byte, to += 8)
                std::memcpy(&m_line[to], m_eight[row[byte]].data(), 8);
            return &m_line[begin % 8];
        }
        for (size_t i = 0; i < m_count; ++i) {
            const auto& level = m_samples.levels[m_samples.ValueAt(row, begin + i)];
            for (size_t j = 0; j < planes; ++j) m_line[i * planes + j] = level[j];
        }
        return m_line.data();
    }

private:
    PictureRows& m_rows;
    const PictureSamples& m_samples;
    const int m_begin;
    const size_t m_count;
    std::array<std::array<uint8_t, 8>, 256> m_eight{};
    std::vector<uint8_t> m_line;
};

/// What is mixed from four pixels in so many places.
template <size_t kPlanes>
void MixAcross(const uint16_t* row, const std::vector<Between>& places, size_t planes, int begin, uint8_t* to) {
    if (kPlanes != 0) planes = kPlanes;
    for (const Between& right : places) {
        const uint16_t* const a = row + static_cast<size_t>(right.first - begin) * planes;
        const uint16_t* const b = row + static_cast<size_t>(right.second - begin) * planes;
        for (size_t i = 0; i < planes; ++i)
            *to++ = static_cast<uint8_t>((a[i] * (256 - right.share) + b[i] * right.share) >> 16);
    }
}

void ScaleSoft(Columns& columns, const PictureSamples& samples, const ScaledPart& part, int begin, size_t count,
               uint8_t* to) {
    const size_t planes = static_cast<size_t>(samples.planes);
    const auto mixAcross = planes == 1 ? MixAcross<1> : planes == 3 ? MixAcross<3> : MixAcross<0>;
    std::vector<Between> places;
    for (int x = 0; x < part.width; ++x) places.emplace_back(part.left + x, samples.width, part.wholeWidth);
    std::vector<uint8_t> above(count), below(count);
    std::vector<uint16_t> mixed(count);
    int read = -1;
    for (int y = 0; y < part.height; ++y, to += places.size() * planes) {
        const Between down(part.top + y, samples.height, part.wholeHeight);
        if (down.first != read) {
            if (read >= 0 && down.first == read + 1) above.swap(below);
            else std::memcpy(above.data(), columns.Row(down.first), count);
            std::memcpy(below.data(), columns.Row(down.second), count);
            read = down.first;
        }
        for (size_t i = 0; i < count; ++i)
            mixed[i] = static_cast<uint16_t>(above[i] * (256 - down.share) + below[i] * down.share);
        mixAcross(mixed.data(), places, planes, begin, to);
    }
}

}  // namespace

std::vector<uint8_t> ScalePicture(PictureRows rows, const PictureSamples& samples, const ScaledPart& part, bool soft) {
    const size_t planes = static_cast<size_t>(samples.planes);
    std::vector<uint8_t> scaled(static_cast<size_t>(part.width) * static_cast<size_t>(part.height) * planes);
    uint8_t* to = scaled.data();
    const auto across = [&](int x) { return Span(part.left + x, samples.width, part.wholeWidth); };
    const int begin = soft ? Between(part.left, samples.width, part.wholeWidth).first : across(0).begin;
    const int end = soft ? Between(part.left + part.width - 1, samples.width, part.wholeWidth).second + 1
                         : across(part.width - 1).end;
    Columns columns(rows, samples, begin, end);
    const size_t count = static_cast<size_t>(end - begin) * planes;
    if (soft) {
        ScaleSoft(columns, samples, part, begin, count, to);
        return scaled;
    }
    if (part.wholeWidth == samples.width && part.wholeHeight == samples.height) {
        for (int y = 0; y < part.height; ++y, to += count) std::memcpy(to, columns.Row(part.top + y), count);
        return scaled;
    }
    std::vector<Span> spans;
    for (int x = 0; x < part.width; ++x) spans.push_back(across(x));
    std::vector<uint32_t> sums(count);
    for (int y = 0; y < part.height; ++y) {
        const Span down(part.top + y, samples.height, part.wholeHeight);
        std::ranges::fill(sums, 0);
        for (int from = down.begin; from < down.end; ++from) {
            const uint8_t* const row = columns.Row(from);
            for (size_t i = 0; i < count; ++i) sums[i] += row[i];
        }
        for (const Span& right : spans) {
            const uint64_t pixels =
                static_cast<uint64_t>(right.end - right.begin) * static_cast<uint64_t>(down.end - down.begin);
            constexpr uint64_t kMostQuick = 1 << 24;  // whose sum has 32 bits
            for (size_t i = 0; i < planes; ++i) {
                uint64_t sum = 0;
                for (int x = right.begin; x < right.end; ++x) sum += sums[static_cast<size_t>(x - begin) * planes + i];
                *to++ = pixels < kMostQuick
                            ? static_cast<uint8_t>(static_cast<uint32_t>(sum) / static_cast<uint32_t>(pixels))
                            : static_cast<uint8_t>(sum / pixels);
            }
        }
    }
    return scaled;
}
