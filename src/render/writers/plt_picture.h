#pragma once

#include "render/writers/plt_output.h"
#include "render/writers/vector_sheet_drawer.h"

/// The rows of a picture as they lie on the sheet, from the top: mirrored and turned by quarters.
class PictureOnSheet {
public:
    /// The corners on the sheet say how it lies.
    PictureOnSheet(const PictureView& picture, RealPoint topLeft, RealPoint topRight, RealPoint bottomLeft);
    int Width() const { return m_part.Width(); }
    int Height() const { return m_part.Height(); }
    /// From now on only this part of the whole picture.
    void Select(const IntRect& part) { m_part = part; }
    size_t RowBytes() const {
        return (static_cast<size_t>(Width()) * static_cast<size_t>(m_picture.bitsPerPixel) + 7) / 8;
    }
    /// 24 bits as red, green, blue.
    void ReadRow(int y, std::span<uint8_t> row) const;

private:
    uint32_t Pixel(int x, int y) const;
    const PictureView& m_picture;
    bool m_swapped, m_backX, m_backY;  // the picture's own axes against the sheet's
    IntRect m_part;
};

/// Adds the rows with their format and colours, from the start of the raster to its end. The size is in decipoints.
void AppendRtlPicture(PltOutput& output, const PictureOnSheet& rows, const PictureView& picture, int width, int height,
                      bool deltas);
