/*
 * Assembles a picture of one bit per pixel in a single buffer from Group 4 pieces or plain rows.
 * Create has to succeed first. After it, Fill decodes one piece straight into the buffer, while
 * PlaceTile decodes into m_tile and copies the part that lies inside the picture. Both go through
 * DecodePiece, and rows that a piece doesn't deliver are left as they were.
 */
#include "readers/raster/cals_canvas.h"

#include <algorithm>

#include "readers/raster/fax_rows.h"

namespace {

/// `rows` are white.
void DecodePiece(const CalsCanvas::Piece& piece, uint32_t width, const RasterRows& rows) {
    if (piece.coded) {
        DecodeFaxRows(FaxCoding::Group4, piece.data, width, rows);
        return;
    }
    const size_t rowBytes = (size_t{width} + 7) / 8;
    // Only rows that the data holds in full are copied; a part of a row at the end is dropped.
    for (size_t y = 0; y < rows.height && (y + 1) * rowBytes <= piece.data.size(); ++y)
        std::copy_n(piece.data.begin() + static_cast<ptrdiff_t>(y * rowBytes), rowBytes, rows.bits + y * rows.stride);
}

}  // namespace

Status CalsCanvas::Create(uint64_t width, uint64_t height) {
    constexpr uint64_t kMostBytes = uint64_t{1} << 30, kMostSide = 10'000'000;
    if (width < 1 || height < 1) return Error{"the picture has no size."};
    if (width > kMostSide || height > kMostSide || (width + 7) / 8 > kMostBytes / height)
        return Error{"the picture is too large."};
    RasterFormat format;
    constexpr RasterColour kColours[] = {{255, 255, 255}, {0, 0, 0}};
    return CreateRasterBuffer(m_buffer, format, static_cast<int32_t>(width), static_cast<int32_t>(height), kColours);
}

void CalsCanvas::Fill(const Piece& piece) {
    DecodePiece(piece, static_cast<uint32_t>(m_buffer.width), m_buffer.Rows(0, 0));
}

void CalsCanvas::PlaceTile(const Piece& piece, uint64_t index, uint32_t tileWidth, uint32_t tileHeight) {
    const auto width = static_cast<uint32_t>(m_buffer.width), height = static_cast<uint32_t>(m_buffer.height);
    const uint64_t across = (width + tileWidth - 1) / tileWidth;
    // `left` counts bytes, so a tile width has to be a multiple of 8. With a width of 1000 and
    // tiles of 512, `across` is 2 and tile 3 begins at row 512, byte 64.
    const uint64_t top = index / across * tileHeight, left = index % across * (tileWidth / 8);
    if (top >= height) return;
    const size_t tileStride = (size_t{tileWidth} + 7) / 8, rows = std::min<size_t>(tileHeight, height - top);
    // The buffer is reused from tile to tile, so it is cleared; a short piece would otherwise show
    // rows of the tile before.
    m_tile.assign(tileStride * rows, 0);
    DecodePiece(
        piece, tileWidth,
        {.bits = m_tile.data(), .stride = tileStride, .height = static_cast<uint32_t>(rows), .planeBytes = tileStride});
    const size_t count = std::min<size_t>(tileStride, m_buffer.planeBytes - left);
    for (size_t y = 0; y < rows; ++y)
        std::copy_n(m_tile.data() + y * tileStride, count, m_buffer.bits.data() + (top + y) * m_buffer.stride + left);
}
