#include "kits/pdfpages/colour_table.h"

#include <algorithm>
#include <cstdlib>

ColourTable::ColourTable(int parts, int bytes,
                         const std::function<void(uint8_t* pixels, uint8_t* to, int count)>& convert)
    : m_parts(static_cast<size_t>(parts)), m_bytes(static_cast<size_t>(bytes)), m_points(parts == 3 ? kThree : kFour) {
    const auto valueOf = [&](uint32_t point) { return point * 255 / (m_points - 1); };
    for (uint32_t value = 0, point = 0; value < 256; ++value) {
        if (point + 2 < m_points && value >= valueOf(point + 1)) ++point;
        m_places[value] = {point, (value - valueOf(point)) * 256 / (valueOf(point + 1) - valueOf(point))};
    }
    std::vector<uint8_t> pixels;
    const size_t count = Size(parts);
    for (size_t i = 0; i < count; ++i)
        for (size_t part = 0, left = i; part < m_parts; ++part, left /= m_points)  // the first one changes most often
            pixels.push_back(static_cast<uint8_t>(valueOf(static_cast<uint32_t>(left % m_points))));
    m_colours.resize(count * m_bytes);
    const std::vector<uint8_t> stored = pixels;  // the function may change them
    convert(pixels.data(), m_colours.data(), static_cast<int>(count));
    constexpr int kRounding = 1;
    m_isSame = std::ranges::equal(stored, m_colours, [](int from, int to) { return std::abs(from - to) <= kRounding; });
}

template <size_t kParts, size_t kBytes>
void ColourTable::ConvertAll(const uint8_t* pixels, uint8_t* to, int count) const {
    constexpr size_t kCorners = size_t{1} << kParts;
    std::array<size_t, kCorners> corners{};  // from the first of them on
    for (size_t part = 0, step = kBytes; part < kParts; ++part, step *= m_points)
        for (size_t corner = 0; corner < kCorners; ++corner)
            if (corner >> part & 1) corners[corner] += step;
    for (int i = 0; i < count; ++i, pixels += kParts, to += kBytes) {
        size_t first = 0;
        std::array<uint32_t, kCorners> colours;
        for (size_t part = kParts; part-- > 0;) first = first * m_points + m_places[pixels[part]].point;
        const uint8_t* const from = &m_colours[first * kBytes];
        for (size_t byte = 0; byte < kBytes; ++byte) {
            for (size_t corner = 0; corner < kCorners; ++corner) colours[corner] = from[corners[corner] + byte] << 8;
            // Halves what is left, part for part.
            for (size_t part = 0, left = kCorners / 2; part < kParts; ++part, left /= 2) {
                const uint32_t share = m_places[pixels[part]].share;
                for (size_t j = 0; j < left; ++j)
                    colours[j] = (colours[2 * j] * (256 - share) + colours[2 * j + 1] * share) >> 8;
            }
            to[byte] = static_cast<uint8_t>((colours[0] + 128) >> 8);
        }
    }
}

void ColourTable::Convert(const uint8_t* pixels, uint8_t* to, int count) const {
    if (m_isSame) return static_cast<void>(std::copy_n(pixels, static_cast<size_t>(count) * m_bytes, to));
    if (m_parts == 3 && m_bytes == 3) return ConvertAll<3, 3>(pixels, to, count);
    if (m_parts == 3) return ConvertAll<3, 1>(pixels, to, count);
    if (m_bytes == 3) return ConvertAll<4, 3>(pixels, to, count);
    ConvertAll<4, 1>(pixels, to, count);
}
