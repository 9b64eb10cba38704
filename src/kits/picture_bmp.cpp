/*
 * Reads uncompressed BMP files row by row from the stream and leaves other kinds to OpenWithQt.
 * Start has to succeed first: it checks the header, fills m_info, sizes m_row and loads the
 * palette for up to 8 bits per pixel. ReadRow then seeks to one stored row at a time, and Convert
 * turns it into 1-bit, grey or RGB pixels as m_info.bitsPerPixel says.
 */
#include <array>
#include <cstring>
#include <vector>

#include "kits/picture_formats.h"

namespace {

/// The plain kinds of BMP, by rows: sheets of any size. Packed ones are left to Qt.
class BmpReader : public PictureReader {
public:
    explicit BmpReader(std::unique_ptr<PictureSource> source) : m_source(std::move(source)) {}
    const PictureInfo& Info() const override { return m_info; }
    std::unique_ptr<PictureSource> GiveBack() { return std::move(m_source); }

    bool Start() {
        std::array<uint8_t, 54> head{};
        if (std::fread(head.data(), 1, head.size(), m_source->file.get()) != head.size()) return false;
        const auto u32 = [&head](size_t at) {
            return uint32_t{head[at]} | uint32_t{head[at + 1]} << 8 | uint32_t{head[at + 2]} << 16 |
                   uint32_t{head[at + 3]} << 24;
        };
        const uint32_t headerSize = u32(14), packing = u32(30);
        const auto width = static_cast<int32_t>(u32(18)), height = static_cast<int32_t>(u32(22));
        m_bits = head[28] | head[29] << 8;
        const bool plain = packing == 0 && (m_bits == 1 || m_bits == 4 || m_bits == 8 || m_bits == 24 || m_bits == 32);
        // INT32_MIN has no positive counterpart, so std::abs below would overflow on it.
        if (headerSize < 40 || !plain || width <= 0 || height == 0 || height == INT32_MIN) return false;
        m_info.width = static_cast<uint32_t>(width);
        m_info.height = static_cast<uint32_t>(std::abs(height));
        if (m_info.width > kMaxPictureSide || m_info.height > kMaxPictureSide) return false;
        m_topDown = height < 0;
        m_start = u32(10);
        // From pixels per metre to dots per inch: 3780 * 0.0254 is about 96. Values from INT32_MAX
        // on count as unknown and give 0.
        m_info.xDpi = u32(38) < INT32_MAX ? u32(38) * 0.0254 : 0;
        m_info.yDpi = u32(42) < INT32_MAX ? u32(42) * 0.0254 : 0;
        m_info.storedBitsPerPixel = m_bits;
        // Stored rows are padded to whole groups of 4 bytes: 10 pixels of 24 bits are 240 bits,
        // (240 + 31) / 32 = 8 groups, so 32 bytes.
        m_row.resize((size_t{m_info.width} * m_bits + 31) / 32 * 4);
        // Above 8 bits there is no palette to read, and the assigned 24 counts as true.
        return m_bits > 8 ? (m_info.bitsPerPixel = 24) : ReadPalette(14 + uint64_t{headerSize}, u32(46));
    }

    Status ReadRow(std::span<uint8_t> row) override {
        if (m_next >= m_info.height || row.size() < RowBytes())
            return Error{m_source->name + ": there are no more rows."};
        const uint64_t line = m_topDown ? m_next : m_info.height - 1 - m_next;
        std::FILE* file = m_source->file.get();
        if (fseeko(file, static_cast<off_t>(m_start + line * m_row.size()), SEEK_SET) != 0 ||
            std::fread(m_row.data(), 1, m_row.size(), file) != m_row.size())
            return Error{m_source->name + ": the BMP file is damaged (data are missing)."};
        ++m_next;
        Convert(row);
        return {};
    }

private:
    bool ReadPalette(uint64_t at, uint32_t used) {
        // Zero stands for a full palette. The cap at 2^m_bits, at most 256, keeps the read within
        // colors and m_palette.
        const uint32_t count = used == 0 ? 1u << m_bits : std::min(used, 1u << m_bits);
        std::array<uint8_t, 1024> colors{};
        if (fseeko(m_source->file.get(), static_cast<off_t>(at), SEEK_SET) != 0 ||
            std::fread(colors.data(), 4, count, m_source->file.get()) != count)
            return false;
        bool grey = true;
        for (size_t i = 0; i < count; ++i) {
            // Entries are stored as blue, green, red and a fourth byte, which is dropped.
            m_palette[i] = {colors[i * 4 + 2], colors[i * 4 + 1], colors[i * 4]};
            grey &= m_palette[i][0] == m_palette[i][1] && m_palette[i][1] == m_palette[i][2];
        }
        const int first = m_palette[0][0], second = m_palette[1][0];
        // One bit per pixel is kept only for pure black and white, in either order. Two other
        // greys, such as 0 and 200, need 8 bits.
        m_info.bitsPerPixel = !grey ? 24 : m_bits == 1 && first % 255 == 0 && first + second == 255 ? 1 : 8;
        return true;
    }

    void Convert(std::span<uint8_t> row) const {
        const size_t width = m_info.width;
        if (m_info.bitsPerPixel == 1) {
            // A set bit is black in the rows given out, so they are inverted when index 0 is
            // black.
            const uint8_t flip = m_palette[0][0] == 0 ? 0xFF : 0;
            for (size_t i = 0; i < RowBytes(); ++i) row[i] = m_row[i] ^ flip;
            // Clears the bits behind the last pixel, which inverting may have set: with a width of
            // 10 the last byte keeps its top 2 bits, mask 0xC0.
            if (width % 8) row[width / 8] &= static_cast<uint8_t>(0xFF << (8 - width % 8));
            return;
        }
        const size_t channels = m_info.bitsPerPixel / 8;
        for (size_t x = 0; x < width; ++x) {
            if (m_bits > 8) {
                const uint8_t* pixel = &m_row[x * m_bits / 8];
                for (size_t c = 0; c < 3; ++c) row[x * 3 + c] = pixel[2 - c];
            } else {
                // The leftmost pixel sits in the highest bits: with 4 bits, x = 3 takes byte 1 and
                // shift 8 - 4 - 4 = 0, the lower half.
                const unsigned index = m_row[x * m_bits / 8] >> (8 - m_bits - x * m_bits % 8) & ((1u << m_bits) - 1);
                std::memcpy(&row[x * channels], m_palette[index].data(), channels);
            }
        }
    }

    std::unique_ptr<PictureSource> m_source;
    PictureInfo m_info;
    std::array<std::array<uint8_t, 3>, 256> m_palette{};
    std::vector<uint8_t> m_row;
    uint64_t m_start = 0;
    uint32_t m_next = 0;
    int m_bits = 0;
    bool m_topDown = false;
};

}  // namespace

PictureResult OpenBmp(std::unique_ptr<PictureSource> source) {
    auto reader = std::make_unique<BmpReader>(std::move(source));
    if (reader->Start()) return PictureResult(std::move(reader));
    // The failed reader still owns the source. Start has moved the stream, so it has to be rewound
    // for the next reader.
    source = reader->GiveBack();
    std::rewind(source->file.get());
    return OpenWithQt(std::move(source), 0);
}
