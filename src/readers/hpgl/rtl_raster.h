#pragma once

#include <string_view>

#include "readers/hpgl/context.h"

/// A size in pixels or decipoints that a drawing tells of its raster. The language ends at 65535, but long plots go on;
/// a number beyond every plot counts as 65535.
int RasterSize(int64_t told);

/// Raster graphics of one section: takes the transfers, and puts the finished image on the page. A raster whose size
/// isn't known beforehand is gone through twice: first only measured, then decoded into a buffer of the right size.
class RtlRasterGraphics {
public:
    static constexpr int kNearLossless = 10;

    RtlRasterGraphics(HpglContext& context, int pclMode)
        : m_context(context), m_state(context.rtl), m_pclMode(pclMode) {}

    HpglPoint cursor;                 // dots
    int logicalOperation = 252;
    bool opaque = true;               // white pixels cover what lies beneath
    /// Settings of the raster are left alone, since the data itself has brought them.
    bool locked = false;
    bool scaleMode = false;           // into the destination size
    bool upwards = false;
    int compression = 0, defaultCompression = 0;

    /// As at the start of a section; a raster must have ended.
    void Reset();
    void Start(int mode);
    void SetCompression(int method);
    /// Down by rows, or up.
    void MoveRows(int rows);
    /// To the row at this place of the page, or by rows.
    void MoveTo(int y, bool relative);
    bool IsActive() const { return m_active; }

    /// One plane, or the last one of a row. `position` is where the transfer's command stands, to come back to it.
    void Transfer(std::string_view data, bool endsRow, size_t position);
    /// Ends the raster. With a position the transfers have only been measured, and are to be read again from there.
    std::optional<size_t> RtlEndRaster();

private:
    void RtlBeginRow(size_t position);
    DecodedRows RtlDecompressRow(std::string_view data, uint32_t plane, bool wholeRow);
    RasterFormat Format() const;
    void CollectRasterImage();
    /// Those that came. Some drivers announce the page's height and send it in several rasters, one below the other.
    int64_t Rows() const;
    /// How high these rows come out on the page; decipoints.
    double DestinationHeight() const;
    int ImageHeight() const;
    /// The page's dots for one row of the raster.
    double DotsOfRow() const;
    void Forget();

    HpglContext& m_context;
    RtlRasterState& m_state;
    int m_pclMode;

    RtlRasterBuffer m_buffer;
    NearLosslessRows m_nearLossless;
    bool m_active = false, m_seedReset = true, m_colours = false;
    bool m_measured = false;          // the second time; the first row isn't looked for again
    bool m_measuredWidth = false;
    int m_pageHeight = -1;            // announced for a long page; sourceHeight is then that of this raster
    int64_t m_row = 0;
    int m_plane = 0;
    uint32_t m_largestRow = 0;
    std::optional<size_t> m_firstRow;
    int m_firstCompression = 0;
};
