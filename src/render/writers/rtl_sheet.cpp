/*
 * Lays a coloured picture on a plot page as one or more rasters, cut where RTL's counters would
 * run out. Add collects the coded rows of each column, opens and closes rasters at the cuts, and
 * releases the text. Callers give the same rows to every column, from left to right, and don't
 * cross EndOfRaster within one call.
 */
#include "render/writers/rtl_sheet.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "drawing/units.h"
#include "platform/rounding.h"
#include "platform/text.h"

namespace {

constexpr int kMostCounted = 65535, kDecipointsPerInch = 720;

/// A piece of a side of so many pixels and inches: where it begins in plot units, and its size in decipoints.
struct Piece {
    int start, size;
    Piece(int begin, int end, int pixels, double inches) {
        const auto units = [&](int pixel) { return RoundToInt(inches * pixel / pixels * kPlotUnitsPerInch); };
        start = units(begin);
        // An inner piece is rounded up to reach the start of the next, which avoids a gap; the
        // last one ends at the edge of the picture.
        size = end < pixels ? DecipointsOver(units(end) - start)
                            : RoundToInt((inches - double(start) / kPlotUnitsPerInch) * kDecipointsPerInch);
    }
};

}  // namespace

std::vector<int> CutForRtl(int pixels, double inches, double most) {
    const double perInch = pixels / inches;
    // Both counters limit a piece: 65,535 decipoints are about 91.02 inches, and at 1200 pixels
    // per inch 65,535 pixels are about 54.6 inches.
    most = std::min({most, double(kMostCounted) / kDecipointsPerInch, kMostCounted / perInch});
    std::vector<int> cuts{0};
    if (most < inches) {
        const double piece = most >= 1 ? std::floor(most) : most;
        // A side of 301 pixels and 150.5 inches is cut at 91 inches: 0, 182, 301.
        for (int i = 1; RoundToInt(i * piece * perInch) < pixels; ++i) cuts.push_back(RoundToInt(i * piece * perInch));
    }
    cuts.push_back(pixels);
    return cuts;
}

int DecipointsOver(int plotUnits) {
    return static_cast<int>((int64_t{plotUnits} * kDecipointsPerInch + kPlotUnitsPerInch - 1) / kPlotUnitsPerInch);
}

RtlSheet::RtlSheet(IntSize pixels, double width, double length)
    : m_pixels(pixels),
      m_width(width),
      m_length(length),
      m_across(CutForRtl(pixels.cx, width)),
      // Columns wait for each other: short ones take little memory.
      m_down(m_across.size() > 2 ? CutForRtl(pixels.cy, length, 1) : CutForRtl(pixels.cy, length)),
      m_waiting(m_across.size() - 1) {
    const int across = RoundToInt(width * kPlotUnitsPerInch), along = RoundToInt(length * kPlotUnitsPerInch);
    // Waits in the first column, so the page setup goes out before any raster.
    m_waiting[0] = Format("\x1B%%0BBPINPS%d,%dRO%dIP0,0,1016,1016SC0,%d,0,%d", along, across, along < across ? 180 : 90,
                          kPlotUnitsPerInch, kPlotUnitsPerInch);
}

// A row that is itself a cut belongs to the raster it begins. The row must lie within the picture,
// as there is no cut above the last.
int RtlSheet::EndOfRaster(int row) const { return *std::ranges::upper_bound(m_down, row); }

std::string RtlSheet::StartRaster(size_t column) const {
    const int left = m_across[column], right = m_across[column + 1], bottom = EndOfRaster(m_row);
    const Piece x(left, right, m_pixels.cx, m_width), y(m_row, bottom, m_pixels.cy, m_length);
    std::string text =
        Format("PUPA%d,%d;\x1B%%1A\x1B*v6W", x.start, RoundToInt(m_length * kPlotUnitsPerInch) - y.start);
    text += {0, 3, 8, 8, 8, 8};  // red, green, blue by pixel, 8 bits each
    return text + Format("\x1B*r%dS\x1B*r%dT\x1B*t%dH\x1B*t%dV\x1B*r3A", right - left, bottom - m_row, x.size, y.size);
}

std::string RtlSheet::Add(size_t column, std::string_view coded, int rows) {
    std::string& text = m_waiting[column];
    if (std::ranges::binary_search(m_down, m_row)) text += StartRaster(column);
    text += coded;
    const bool ends = EndOfRaster(m_row) == m_row + rows, isLast = column + 1 == m_waiting.size();
    if (ends) text += "\x1B*rC\x1B%0B";
    // Moves on only after the last column, so all columns of a band see the same starting row.
    if (isLast) m_row += rows;
    std::string ready;
    // Rasters can't be interleaved: several columns wait until all have completed theirs, while a
    // single one passes through at once.
    if (isLast && (ends || m_waiting.size() == 1))
        for (std::string& waiting : m_waiting) ready += std::exchange(waiting, {});
    return ready;
}
