#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/gdi/geometry.h"

// RTL counts no further than 65,535, neither the pixels of a raster nor the decipoints of its size. Longer pictures are
// made of several rasters.

/// Where the pieces of such a side begin, and its end: at whole inches, where every plotter joins them without a seam.
/// No piece is longer than `most` inches.
std::vector<int> CutForRtl(int pixels, double inches, double most = 1e9);
/// The decipoints that reach so many plot units far.
int DecipointsOver(int plotUnits);

/// A plot page that holds one coloured picture, as large as the page. Its rows are coded by an RtlRowCoder, each column
/// by itself, and with a new one where a raster begins.
class RtlSheet {
public:
    /// Inches.
    RtlSheet(IntSize pixels, double width, double length);
    /// Where the columns begin, and the end of the last one; one column unless the picture is very wide.
    const std::vector<int>& Columns() const { return m_across; }
    /// The first row behind the raster that holds this one.
    int EndOfRaster(int row) const;
    /// Takes the next rows, of one column after the other. Gives what can be written.
    std::string Add(size_t column, std::string_view coded, int rows);
    static std::string End() { return "PG;"; }

private:
    std::string StartRaster(size_t column) const;

    const IntSize m_pixels;
    const double m_width, m_length;
    const std::vector<int> m_across, m_down;
    std::vector<std::string> m_waiting;  // of each column, until the others have come as far
    int m_row = 0;
};
