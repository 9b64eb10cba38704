/*
 * Decodes the rows of an RTL raster and places the finished image at the cursor. Transfer takes
 * the data plane by plane, and RtlEndRaster closes the raster. When the size isn't known, the rows
 * are first only counted; RtlEndRaster then answers the offset of the first row, and the caller
 * has to read from there again, this time into a buffer. Cursor and rows are in different units:
 * page dots and raster rows, with DotsOfRow between them.
 */
#include "readers/hpgl/rtl_raster.h"

#include <algorithm>

#include "platform/rounding.h"
#include "readers/hpgl/rtl_objects.h"
#include "readers/raster/fax_rows.h"

namespace {

constexpr int kMostPixels = 65535;

std::span<const uint8_t> Bytes(std::string_view data) {
    return {reinterpret_cast<const uint8_t*>(data.data()), data.size()};
}

}  // namespace

// Negative sizes become 0 and those above 1048576 become 65535; 100000 stays as it is, which
// matters for long pages.
int RasterSize(int64_t told) {
    constexpr int kLongestPlot = 1 << 20;  // 22 m at 1200 dots per inch
    return static_cast<int>(told > kLongestPlot ? kMostPixels : std::max<int64_t>(told, 0));
}

// Leaves the counters of a running raster alone; those are for Forget.
void RtlRasterGraphics::Reset() {
    cursor = {};
    logicalOperation = 252;
    opaque = true;
    locked = upwards = m_colours = false;
    compression = defaultCompression = 0;
}

// Bit 0 keeps the cursor's x instead of going to the left edge, and bit 1 asks for scaling. 3 does
// both, and a mode out of range counts as 0.
void RtlRasterGraphics::Start(int mode) {
    if (mode < 0 || mode > 3) mode = 0;
    if (!(mode & 1)) cursor.x = 0;
    scaleMode = mode & 2;
    if (!scaleMode) m_state.destinationWidth = m_state.destinationHeight = -1;
}

void RtlRasterGraphics::SetCompression(int method) {
    compression = std::clamp(method, 0, kNearLossless);
    if (compression != kNearLossless) return;
    // Near-lossless rows bring colours of their own, so only the resolution survives. m_colours
    // keeps Format on direct pixels until the raster ends, even if the method changes.
    m_state.colours.format = {.resolution = m_state.colours.format.resolution};
    m_state.colours.white = {255, 255, 255};
    m_state.colours.black = {};
    locked = m_colours = true;
}

void RtlRasterGraphics::MoveRows(int rows) {
    // Inside a raster the rows are skipped in the image, outside the cursor itself moves. Either
    // way the next row can't build on the one before.
    if (m_active) m_row = std::max<int64_t>(m_row + rows, 0);
    else cursor.y += (upwards ? -rows : rows) * DotsOfRow();
    m_seedReset = true;
}

void RtlRasterGraphics::MoveTo(int y, bool relative) {
    // An absolute y is on the page, a row counts from the raster's top: 130 with the cursor at 100
    // is row 30.
    m_row = std::max<int64_t>(relative ? m_row + y : y - RoundToInt(cursor.y), 0);
    m_seedReset = true;
}

RasterFormat RtlRasterGraphics::Format() const {
    const RasterFormat& format = m_state.colours.format;
    if (!m_colours && compression != kNearLossless) return format;
    return {.encoding = kDirectByPixel, .resolution = format.resolution};
}

void RtlRasterGraphics::RtlBeginRow(size_t position) {
    m_active = true;
    // The size and coding of an open buffer are fixed until the raster ends.
    if (m_buffer.IsOpen()) return;
    // The height of a long page may be announced for several rasters, one below the other: their rows are counted.
    if (m_state.sourceWidth > 0 && m_state.sourceHeight > 0 && (m_measured || m_state.sourceHeight <= kMostPixels)) {
        // A size that is known by now needs no second pass.
        m_firstRow.reset();
        std::vector<RasterColour> palette = m_state.colours.palette;
        const RasterFormat format = Format();
        if (!m_state.paletteInstalled && RasterBitsPerPixel(format) == 1) palette = {{255, 255, 255}, {0, 0, 0}};
        // Without a buffer the rows are only counted, and the drawing goes on behind them.
        const int firstRows = m_pageHeight > 0 ? m_state.sourceHeight : 1;  // counted ones all come
        const Status made =
            CreateRasterBuffer(m_buffer, format, m_state.sourceWidth, m_state.sourceHeight, palette, firstRows);
        if (!made) m_context.unread = "its raster can't be read: " + made.Failure().text;
    } else if (!m_firstRow && !m_measured) {
        // The second pass must begin with the method in force here, as it may change between rows.
        m_firstRow = position;
        m_firstCompression = compression;
    }
}

DecodedRows RtlRasterGraphics::RtlDecompressRow(std::string_view data, uint32_t plane, bool wholeRow) {
    // An open buffer keeps its own coding, whatever commands have set since.
    const RasterFormat format = m_buffer.IsOpen() ? m_buffer.format : Format();
    // Only some methods bring many rows at once.
    if (m_buffer.IsOpen()) m_buffer.Reach(compression >= 4 && compression <= 8 ? m_buffer.height : m_row + 1);
    RasterRows rows = m_buffer.Rows(static_cast<uint32_t>(std::min<int64_t>(m_row, UINT32_MAX)), plane);
    rows.planes = static_cast<uint32_t>(format.Planes());
    // All planes come in one piece, so three planes of 100 bytes are decoded as 300.
    if (wholeRow) rows.planeBytes *= rows.planes;
    // After skipped rows the delta methods start from an empty row instead of the one above.
    const bool fromEmptyRow = m_seedReset && rows.rowsToAbove > 0;
    const auto bytes = Bytes(data);
    switch (compression) {
        case 0: return RtlRowCopy(bytes, rows);
        case 1: return RtlRowRunLength(bytes, rows);
        case 2: return RtlRowPackBits(bytes, rows);
        case 3: return RtlRowDeltaRow(bytes, rows, fromEmptyRow);
        case 4: return RtlRowBlock(bytes, rows, static_cast<uint32_t>(CodedBits(format)));
        case 5: return DecodeAdaptiveRows(bytes, rows);
        case 6: return DecodeFaxG3Rows(bytes, rows);
        case 7: return DecodeFaxG3TwoDRows(bytes, rows);
        case 8: return DecodeFaxG4Rows(bytes, rows);
        case 9: return DecodeReplacementDeltaRow(bytes, rows, fromEmptyRow);
        default:
            return m_nearLossless.DecodeNearLosslessDeltaRow(
                bytes, rows, static_cast<size_t>(std::max(m_buffer.width, 0)), m_seedReset);
    }
}

void RtlRasterGraphics::Transfer(std::string_view data, bool endsRow, size_t position) {
    RtlBeginRow(position);
    const RasterFormat format = Format();
    const int planes = format.Planes();
    if (!endsRow) {
        // Surplus planes are counted but not decoded. An ink with 2 dots across and a width of 200
        // counts as 100, so that inks of different resolutions can be compared.
        if (m_plane < planes)
            m_largestRow = std::max(m_largestRow, RtlDecompressRow(data, static_cast<uint32_t>(m_plane), false).width /
                                                      static_cast<uint32_t>(format.DotsAcross(m_plane)));
        ++m_plane;
        return;
    }
    // A single transfer brings all planes of direct colours.
    const bool wholeRow = m_plane == 0 && format.encoding == kDirectByPlane;
    DecodedRows decoded = RtlDecompressRow(data, static_cast<uint32_t>(std::min(m_plane, planes - 1)), wholeRow);
    // The width covered all planes: 300 for three of them is 100.
    if (wholeRow) decoded.width /= static_cast<uint32_t>(planes);
    // Planes that aren't sent have no changes.
    else while (++m_plane < planes) RtlDecompressRow({}, static_cast<uint32_t>(m_plane), false);
    // Only now, since every plane of the row has to see the same flag.
    m_seedReset = false;
    m_largestRow = std::max(m_largestRow, decoded.width);
    m_row += decoded.rows;
    m_plane = 0;
}

// Answers where to read again after counting, or nothing when the raster is done.
std::optional<size_t> RtlRasterGraphics::RtlEndRaster() {
    if (m_firstRow) {
        const size_t again = *m_firstRow;
        m_firstRow.reset();
        m_seedReset = true;
        compression = m_firstCompression;
        const auto rows = static_cast<int>(Rows());
        const uint64_t width = PixelsOfRow(Format(), m_largestRow);
        // Saved before the counted rows take the place of the announced height.
        if (m_state.sourceHeight > kMostPixels) m_pageHeight = m_state.sourceHeight;
        // With nothing to measure, a second pass would be useless, and the raster ends like any
        // other.
        if (rows > 0 && (width > 0 || m_pageHeight > 0)) {
            m_measured = true;
            m_plane = 0, m_row = 0, m_largestRow = 0;
            if (m_state.sourceHeight < 1 || m_pageHeight > 0) m_state.sourceHeight = rows;
            if (m_state.sourceWidth < 1) {
                m_state.sourceWidth = static_cast<int>(std::min<uint64_t>(width, kMostPixels));
                m_measuredWidth = true;
            }
            return again;
        }
    }
    if (m_active) {
        // Taken before Forget clears the rows. The image is placed first, because it needs the
        // cursor where the raster began.
        const int height = ImageHeight();
        if (m_buffer.IsOpen() && m_row > 0) CollectRasterImage();
        m_buffer = {};
        cursor.y += upwards ? -height : height;
        m_colours = locked = false;
    }
    Forget();
    return {};
}

// The order matters: the sizes depend on flags that are cleared further down. In scale mode an
// announced page height comes back for the next raster below, while measured sizes never outlive
// their raster.
void RtlRasterGraphics::Forget() {
    if (m_measuredWidth || (m_pclMode == 1 && !scaleMode)) m_state.sourceWidth = -1;
    if (m_measured || !scaleMode) m_state.sourceHeight = scaleMode ? m_pageHeight : -1;
    m_pageHeight = -1;
    if (!scaleMode) m_state.destinationWidth = m_state.destinationHeight = -1;
    m_active = m_measured = m_measuredWidth = scaleMode = false;
    m_seedReset = true;
    m_row = 0, m_plane = 0, m_largestRow = 0;
    compression = defaultCompression;
}

// Page dots for one raster row: 4 for a raster of 150 on a page of 600, and 1 when the raster has
// no resolution.
double RtlRasterGraphics::DotsOfRow() const {
    const int resolution = m_state.colours.format.resolution;
    return resolution > 0 ? double(m_state.resolution) / resolution : 1;
}

int64_t RtlRasterGraphics::Rows() const {
    return m_state.sourceHeight < 1 ? RasterSize(m_row) : std::min<int64_t>(m_row, m_state.sourceHeight);
}

// The share of the height that these rows have in the whole page: 25000 of 100000 rows with 7200
// decipoints get 1800.
double RtlRasterGraphics::DestinationHeight() const {
    const int page = std::max(m_pageHeight, m_state.sourceHeight);
    return page > 0 ? double(m_state.destinationHeight) * static_cast<double>(Rows()) / page
                    : m_state.destinationHeight;
}

// Decides how far the cursor moves. Those 1800 decipoints are 1500 dots at 600 dots per inch.
int RtlRasterGraphics::ImageHeight() const {
    if (Rows() > 0 && m_state.destinationHeight > 0)
        return RoundToInt(DestinationHeight() / 720.0 * m_state.resolution);
    return RoundToInt(static_cast<double>(Rows()) * DotsOfRow());
}

void RtlRasterGraphics::CollectRasterImage() {
    // Rows that were announced but never came are cut off.
    m_buffer.height = static_cast<int32_t>(std::min<int64_t>(m_buffer.height, Rows()));
    const double decipoints = 720.0 / m_state.resolution;
    const HpglPoint first = cursor * decipoints;
    HpglPoint last = first + HpglPoint{double(m_buffer.width), double(m_buffer.height)} * (decipoints * DotsOfRow());
    // Scaling needs both sizes. The image reaches one decipoint further than the cursor will move.
    if (m_state.destinationWidth > 0 && m_state.destinationHeight > 0)
        last = first + HpglPoint{double(m_state.destinationWidth), DestinationHeight() + 1};
    EmitRasterImage(m_context, DecipointBox(first, last), CompleteRasterBuffer(m_buffer), logicalOperation, opaque);
}
