/*
 * Reads a picture row by row into a bottom-up image with rows padded to 32 bits. The size is
 * checked before memory is taken, and the palette is added after the rows.
 */
#include "readers/raster/plot_image.h"

#include <algorithm>

#include "readers/raster/raster_buffer.h"

std::shared_ptr<_tagPlotImage> ReadPlotImage(PictureReader& picture, Status& damage) {
    const PictureInfo& info = picture.Info();
    const uint64_t stride = (uint64_t{info.width} * static_cast<uint32_t>(info.bitsPerPixel) + 31) / 32 * 4;
    if (info.width == 0 || info.height == 0 || info.width > INT32_MAX || info.height > INT32_MAX) return {};
    // Dividing by the height keeps the check itself from overflowing.
    if (stride > INT32_MAX || stride > RtlRasterBuffer::kMaxBytes / info.height) return {};
    auto image = std::make_shared<_tagPlotImage>();
    image->width = static_cast<int32_t>(info.width);
    image->height = static_cast<int32_t>(info.height);
    image->bitsPerPixel = info.bitsPerPixel;
    image->stride = static_cast<int32_t>(stride);
    image->bits.resize(stride * info.height);
    // The first row read is the top one, which lies last in memory.
    for (size_t y = info.height; y-- > 0;) {
        const std::span<uint8_t> row(&image->bits[y * stride], stride);
        damage = picture.ReadRow(row.first(picture.RowBytes()));
        if (!damage) {
            // The rows still to come are those from the start of the memory up to y. With 1 bit
            // white is index 0, see the palette below.
            std::fill_n(image->bits.begin(), (y + 1) * stride, info.bitsPerPixel == 1 ? uint8_t{0} : uint8_t{255});
            break;
        }
        if (info.bitsPerPixel == 24)
            for (size_t x = 0; x < info.width; ++x) std::swap(row[3 * x], row[3 * x + 2]);
    }
    if (info.bitsPerPixel == 1) image->palette = {0xFFFFFF, 0};
    if (info.bitsPerPixel == 8)
        for (uint32_t grey = 0; grey < 256; ++grey) image->palette.push_back(grey * 0x010101);
    return image;
}
