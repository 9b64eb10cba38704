/*
 * Reads a picture in the direction in which it lies on the sheet and writes it as an RTL raster.
 * The constructor reduces the three corners to a swap of axes and two mirrorings, which ReadRow
 * undoes pixel by pixel or skips where plain copying will do. AppendRtlPicture sends format,
 * palette and size first, then passes each row to the coder.
 */
#include "render/writers/plt_picture.h"

#include <cmath>

#include "platform/text.h"
#include "render/writers/rtl_rows.h"

PictureOnSheet::PictureOnSheet(const PictureView& picture, RealPoint topLeft, RealPoint topRight, RealPoint bottomLeft)
    : m_picture(picture) {
    const double acrossX = topRight.x - topLeft.x, acrossY = topRight.y - topLeft.y;
    m_swapped = std::abs(acrossY) > std::abs(acrossX);
    // Both flags belong to the picture's own axes. With the top edge going from (0, 0) to (0, -10)
    // the axes are swapped and m_backX is set: the sheet's first row is then the picture's last
    // column, and a picture of 300 by 200 becomes 200 wide and 300 high.
    m_backX = (m_swapped ? acrossY : acrossX) < 0;
    m_backY = (m_swapped ? bottomLeft.x - topLeft.x : bottomLeft.y - topLeft.y) < 0;
    m_part = m_swapped ? IntRect{0, 0, picture.height, picture.width} : IntRect{0, 0, picture.width, picture.height};
}

uint32_t PictureOnSheet::Pixel(int x, int y) const {
    const uint8_t* const row = m_picture.Row(y);
    switch (m_picture.bitsPerPixel) {
        case 1: return row[x / 8] >> (7 - x % 8) & 1;
        case 4: return row[x / 2] >> (x % 2 ? 0 : 4) & 15;
        case 8: return row[x];
        default: return static_cast<uint32_t>(row[3 * x] | row[3 * x + 1] << 8 | row[3 * x + 2] << 16);
    }
}

void PictureOnSheet::ReadRow(int y, std::span<uint8_t> row) const {
    const int depth = m_picture.bitsPerPixel, lastX = m_picture.width - 1, lastY = m_picture.height - 1;
    y += m_part.top;
    // Whole bytes can be copied when the part begins on a byte: at 1 bit, column 16 is byte 2, but
    // column 12 needs the loop below. 24 bits go there too, to have blue and red exchanged.
    if (!m_swapped && !m_backX && depth < 24 && m_part.left * depth % 8 == 0) {
        std::copy_n(m_picture.Row(m_backY ? lastY - y : y) + m_part.left * depth / 8, row.size(), row.begin());
        return;
    }
    std::ranges::fill(row, uint8_t{0});
    for (int x = 0, width = Width(); x < width; ++x) {
        const int across = x + m_part.left, u = m_swapped ? y : across, v = m_swapped ? across : y;
        const uint32_t pixel = Pixel(m_backX ? lastX - u : u, m_backY ? lastY - v : v);
        if (depth == 24) {
            uint8_t* const to = &row[3 * static_cast<size_t>(x)];
            to[0] = static_cast<uint8_t>(pixel >> 16), to[1] = static_cast<uint8_t>(pixel >> 8),
            to[2] = static_cast<uint8_t>(pixel);
        } else {
            const int bit = x * depth;
            // The leftmost pixel takes the highest bits: at 4 bits, x = 3 starts at bit 12, so
            // byte 1 is used without a shift.
            row[static_cast<size_t>(bit / 8)] |= static_cast<uint8_t>(pixel << (8 - depth - bit % 8));
        }
    }
}

void AppendRtlPicture(PltOutput& target, const PictureOnSheet& rows, const PictureView& picture, int width, int height,
                      bool deltas) {
    constexpr int kTolerance = 8;
    constexpr size_t kPlanes = 4;
    const int depth = picture.bitsPerPixel;
    std::string& output = target.text;
    // Indexes by plane (0) or by pixel (1), or colours by pixel (3).
    const char encoding = depth == 24 ? 3 : depth == 8 ? 1 : 0, bits = static_cast<char>(std::min(depth, 8));
    output += "\x1B*v6W";
    // The six bytes that the command announces. A list keeps the zeros, at which a C string would
    // end.
    output += {0, encoding, bits, 8, 8, 8};
    for (size_t i = 0; i < picture.palette.size(); ++i) {
        const PaletteEntry& entry = picture.palette[i];
        output += Format("\x1B*v%da%db%dc%zuI", entry.red, entry.green, entry.blue, i);
    }
    output += Format("\x1B*r%dS\x1B*r%dT\x1B*t%dH\x1B*t%dV\x1B*r3A", rows.Width(), rows.Height(), width, height);

    std::vector<uint8_t> row(rows.RowBytes()), plane((static_cast<size_t>(rows.Width()) + 7) / 8);
    RtlRowCoder coder(output, depth == 4 ? kPlanes : 1, deltas,
                      !picture.palette.empty() && picture.palette[0].Color() == kWhite);
    for (int y = 0; y < rows.Height(); ++y) {
        target.Relieve();
        rows.ReadRow(y, row);
        if (depth != 4) {
            coder.Add(row, 0, depth == 24 ? kTolerance : 0);
            continue;
        }
        // Each plane collects one bit of all indexes in the row, the lowest first: index 5 sets
        // its pixel in planes 0 and 2.
        for (size_t k = 0; k < kPlanes; ++k) {
            std::ranges::fill(plane, uint8_t{0});
            for (int x = 0; x < rows.Width(); ++x)
                if (row[static_cast<size_t>(x / 2)] >> (x % 2 ? 0 : 4) >> k & 1)
                    plane[static_cast<size_t>(x / 8)] |= static_cast<uint8_t>(0x80 >> x % 8);
            coder.Add(plane, k);
        }
    }
    output += "\x1B*rC";
}
