#pragma once

#include "drawing/units.h"
#include "readers/raster/cals_file.h"
#include "readers/raster/raster_buffer.h"

/// A picture of one bit per pixel that is put together from coded pieces.
class CalsCanvas {
public:
    static constexpr uint32_t kTileSide = 512;

    Status Create(uint64_t width, uint64_t height);
    bool IsOpen() const { return m_buffer.IsOpen(); }

    struct Piece {
        std::span<const uint8_t> data;
        bool coded = true;  // Group 4; else rows of whole bytes
    };
    /// All of the picture.
    void Fill(const Piece& piece);
    /// A tile by its place: row by row from the upper left. What reaches over the right and lower edge is cut.
    void PlaceTile(const Piece& piece, uint64_t index, uint32_t tileWidth = kTileSide, uint32_t tileHeight = kTileSide);
    CalsPicture Finish(int dpi) { return {CompleteRasterBuffer(m_buffer), dpi < 1 ? kInternalResolution : dpi}; }

private:
    RtlRasterBuffer m_buffer;
    std::vector<uint8_t> m_tile;
};

// Readers of the single formats.
bool IsTiledG4(std::span<const uint8_t> file);
Result<CalsPicture> ReadTiledG4(std::span<const uint8_t> file);
Result<CalsPicture> ReadTiffFrame(std::span<const uint8_t> file, int frame);
/// `data` is what stands behind the text header, which gives the size and may leave it to the data.
Result<CalsPicture> ReadCalsType2(std::span<const uint8_t> data, uint32_t width, uint32_t height, int dpi);
