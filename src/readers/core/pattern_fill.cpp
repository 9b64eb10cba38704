/*
 * Fills the area of a path with a pattern of dots in several inks. The path is first rendered as a
 * one-bit mask over the visible part of its box; for each ink the mask is then joined with rows of
 * the pattern and copied to the target in the ink's colour, by the raster operation of the node.
 * It relies on m_attributes as DrawPathNode has just completed them, and on the mapping and pixel
 * size from SetMapping.
 */
#include <algorithm>

#include "drawing/targets/band_copy.h"
#include "drawing/targets/mdcage.h"
#include "platform/notice.h"
#include "platform/rounding.h"
#include "readers/core/plot_renderer.h"

namespace {

/// A pattern along one row of the target, again and again.
class PatternRows {
public:
    /// `corner`: where the pattern begins, in pixels of the target; `dot`: pixels.
    PatternRows(const PlotFillPattern& pattern, IntPoint corner, int dot, IntRect place)
        : m_pattern(pattern), m_corner(corner), m_dot(dot), m_rows(static_cast<size_t>(pattern.height)) {
        // The pattern's column for each pixel is worked out once, as it is the same in every row
        // and for every ink.
        for (int x = place.left; x < place.right; ++x) m_columns.push_back(Place(x, corner.x, pattern.width));
    }
    /// Where this ink lies, a bit a pixel.
    const std::vector<uint8_t>& Row(int y, uint8_t ink) {
        // Rows are kept for one ink at a time, so callers should finish an ink before they ask for
        // the next. Another ink empties them, along with whatever a reference from an earlier call
        // showed.
        if (ink != m_ink) std::ranges::fill(m_rows, std::vector<uint8_t>()), m_ink = ink;
        const size_t row = Place(y, m_corner.y, m_pattern.height);
        std::vector<uint8_t>& bits = m_rows[row];
        // An empty row is one not built yet; a built one has at least a byte, since the place is
        // at least a pixel wide.
        if (!bits.empty()) return bits;
        bits.resize((m_columns.size() + 7) / 8);
        const uint8_t* const dots = &m_pattern.dots[row * static_cast<size_t>(m_pattern.width)];
        // The first pixel goes into the highest bit: pixel 0 sets 0x80 of byte 0, pixel 9 sets
        // 0x40 of byte 1.
        for (size_t x = 0; x < m_columns.size(); ++x)
            if (dots[m_columns[x]] == ink) bits[x / 8] |= static_cast<uint8_t>(0x80 >> x % 8);
        return bits;
    }

private:
    // Wraps a pixel into the pattern, to the left of the corner too, where the remainder is
    // negative. With corner 10, 8 columns and dots of 3 pixels, the pattern repeats after 24:
    // pixel 13 gives 3 / 3 = 1, and pixel 9 gives -1, then 23 / 3 = 7, the last column.
    size_t Place(int pixel, int corner, int count) const {
        const int64_t all = int64_t{count} * m_dot, at = (int64_t{pixel} - corner) % all;
        return static_cast<size_t>((at < 0 ? at + all : at) / m_dot);
    }
    const PlotFillPattern& m_pattern;
    const IntPoint m_corner;
    const int m_dot;
    std::vector<size_t> m_columns;
    std::vector<std::vector<uint8_t>> m_rows;
    // Inks are numbered from 1, so 0 matches none and the first call starts afresh.
    uint8_t m_ink = 0;
};

/// The table of an operation over light (white pixels are ones), as band copies take it. One-bit targets count ink.
int TableOfLight(int rop2, bool oneBit) {
    // The operation's number less one is a truth table of four bits. Counting ink instead of light
    // negates both inputs, which reverses the bits, and the result, which inverts them: 7 gives
    // 0110, then 1001, which is 9, while 13 gives 1100 and stays 12.
    const int table = rop2 - 1;
    if (!oneBit) return table;
    return ~((table & 1) << 3 | (table & 2) << 1 | (table & 4) >> 1 | (table & 8) >> 3) & 15;
}

}  // namespace

void PlotRenderer::FillWithPattern(const PlotPathNode& node, const PlotFillPattern& pattern) {
    MarkerAttributes area = m_attributes;
    area.fillType = kFillSolid, area.luminanceHalftone = 0, area.colour = kWhite, area.greyLevel = -1;
    const bool covers = m_attributes.rop2 == kRop2CopyPen;
    // An opaque pattern that simply covers gets its white ground at once, and the inks go on top.
    if (pattern.opaque && covers) m_target.RenderFill(area, node.Path());

    const BitmapPtr& bitmap = m_target.GetCurrentBitmap();
    const IntPoint first = m_target.MapPoint(node.box.x1, node.box.y1),
                   last = m_target.MapPoint(node.box.x2, node.box.y2);
    const IntRect sheet{0, 0, bitmap->Width(), bitmap->Height()};
    const IntRect box = IntRect{first.x, first.y, last.x, last.y}.Normalized();
    // Two pixels of slack on each side, and one more at the right and bottom, whose edges are
    // exclusive. Cutting to the sheet bounds the two bitmaps by the target's size.
    const IntRect place = IntRect{box.left - 2, box.top - 2, box.right + 3, box.bottom + 3}.Intersected(sheet);
    if (place.IsEmpty()) return;
    const int width = place.Width(), height = place.Height();
    auto inside = DeviceBitmap::Create({.width = width, .height = height, .bitsPerPixel = 1});
    auto inked = DeviceBitmap::Create({.width = width, .height = height, .bitsPerPixel = 1});
    if (!inside || !inked) return Notice("A pattern is missing on the sheet: there is not enough memory.");
    MDCAGE mask;
    mask.SelectBitmap(inside.Value());
    MDCMapping mapping = m_mapping;
    // Shifts the mapping so that the target's pixel at the place's corner falls on pixel 0, 0 of
    // the mask.
    mapping.viewportOrgX -= place.left, mapping.viewportOrgY -= place.top;
    mask.PrepareTarget();
    mask.SetMapping(mapping);
    // The mask only says where the area is, so it is solid black whatever the node's own colour
    // and operation. The clip copied from m_attributes still applies.
    area.colour = kBlack, area.greyLevel = 0, area.rop2 = 13;
    mask.RenderFill(area, node.Path());

    // Whole pixels: in every size the pattern keeps its looks and its density.
    const int dot = std::max(1, RoundToInt(kPlotUnitsPerInch / double{m_pixel} / PlotFillPattern::kDotsPerInch));
    // The pattern hangs on an anchor of the drawing and not on the box, so areas with the same
    // anchor continue each other's pattern.
    const IntPoint anchor = m_target.MapPoint(node.attributes->hatchAnchorX, node.attributes->hatchAnchorY);
    PatternRows rows(pattern, anchor, dot, place);
    const auto put = [&](const DeviceBitmap& dots, uint32_t colour, int table) {
        const PaletteEntry palette[] = {
            {255, 255, 255, 0},
            {static_cast<uint8_t>(colour >> 16), static_cast<uint8_t>(colour >> 8), static_cast<uint8_t>(colour), 0}};
        BlitBitsToDC(m_target, place.left, place.top, width, height, {dots.Bits(), 1, palette, width, height}, 0, 0,
                     width, height, {.rasterOperation = table, .transparent = true, .method = m_penSet.rasterDither});
    };
    // Under other operations the white of an opaque pattern changes the target too. Whatever no
    // ink has taken out of the mask goes in a last pass, with the halves of the table swapped: 6
    // becomes 9.
    const bool joinsWhite = pattern.opaque && !covers;
    const int table = TableOfLight(m_attributes.rop2, bitmap->BitsPerPixel() == 1);
    for (size_t i = 0; i < pattern.inks.size(); ++i) {
        const auto& [number, drawn] = pattern.inks[i];
        const PenEntry& pen = m_penSet.Pen(number);
        uint32_t colour = WhiteAsBlack(!Uses(kShadedHalftone) && pen.greyIndex == 16 ? kWhite : ColourOf(drawn, pen));
        // A skipped ink leaves its dots in the mask, so in an opaque pattern they count as white.
        if (!pen.drawn || (colour & kWhite) == kWhite) continue;
        if (!m_attributes.colourTarget && !m_attributes.luminanceHalftone) colour = kBlack;
        for (int y = 0; y < height; ++y) {
            const std::vector<uint8_t>& dots = rows.Row(place.top + y, static_cast<uint8_t>(i + 1));
            uint8_t* const from = inside.Value()->Row(y);
            uint8_t* const to = inked.Value()->Row(y);
            for (size_t x = 0; x < dots.size(); ++x) {
                // Each ink overwrites the whole row, so nothing of the previous one remains.
                // Taking dots out of the mask can't harm later inks, as a dot belongs to one ink
                // only.
                to[x] = from[x] & dots[x];
                if (joinsWhite) from[x] = from[x] & static_cast<uint8_t>(~dots[x]);
            }
        }
        put(*inked.Value(), colour, table);
    }
    // What is left inside is white: it goes as black, by the other half of the table.
    if (joinsWhite) put(*inside.Value(), kBlack, (table << 2 | table >> 2) & 15);
}
