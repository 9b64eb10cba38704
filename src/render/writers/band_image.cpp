/*
 * Draws the layers of a sheet from the bottom up, either as one-bit rows for any band or as a
 * whole grey or colour bitmap. ComposeVisibleRegions first works out where each layer shows, and
 * the drawing is confined to those regions. ComposeRows relies on that call having been made and
 * leaves the image unchanged, while ComposeColorBand makes the call itself when it has to draw.
 * Inversion comes last, over the finished pixels.
 */
#include "render/writers/band_image.h"

#include <cstring>

#include "drawing/engine/age_blit.h"
#include "drawing/targets/mdc.h"
#include "platform/text.h"

BandLayer BandLayer::White(const AgeRect& rectangle) {
    BandLayer layer;
    layer.rectangle = rectangle;
    layer.region = AgeRegion(rectangle);
    return layer;
}

BandLayer BandLayer::Picture(BitmapPtr picture, int32_t left, int32_t top, uint32_t operation) {
    BandLayer layer;
    // The size must be read before the picture is moved into the layer below, which leaves the
    // parameter null.
    layer.rectangle = {.top = top, .left = left, .bottom = top + picture->Height(), .right = left + picture->Width()};
    layer.kind = kBitmap;
    layer.rasterOperation = operation;
    layer.picture = std::move(picture);
    layer.region = AgeRegion(layer.rectangle);
    return layer;
}

// Starts again from the rectangles each time, so it can be repeated after layers have changed. If
// a copied picture covers rows 40 to 60 of a layer 100 rows high, rows 0 to 40 and 60 to 100
// remain. Pictures with other operations take nothing away from the layers below.
void ComposeVisibleRegions(BandImage& image) {
    const AgeRegion page(image.pageRect);
    auto& layers = image.layers;
    for (size_t i = 0; i < layers.size(); ++i) {
        layers[i].region = RegionCombine(AgeRegion(layers[i].rectangle), page, kRegionAnd);
        for (size_t above = i + 1; above < layers.size(); ++above)
            if (layers[above].rasterOperation == kRopSrcCopy)
                layers[i].region = RegionCombine(layers[i].region, AgeRegion(layers[above].rectangle), kRegionWithout);
    }
}

void ComposeRows(const BandImage& image, int32_t top, int32_t bottom, uint8_t* rows, size_t stride) {
    const size_t rowBytes = (static_cast<size_t>(image.Width()) + 7) / 8;
    // The band keeps the sheet's coordinates, with the buffer's first row standing for row top, so
    // layers need no shifting.
    const AgeBitmap band{rows, static_cast<ptrdiff_t>(stride), top, 0, bottom, image.Width(), 1};
    // A zero bit is white. Only the bytes that hold pixels are touched, 2 for a width of 13, and
    // the rest of a longer stride stays as it was.
    for (int32_t y = top; y < bottom; ++y) std::memset(band.Row(y), 0, rowBytes);
    for (const BandLayer& layer : image.layers) {
        const AgeRect& place = layer.rectangle;
        if (IntersectRects(place, band.Place()).Empty()) continue;
        if (layer.kind == BandLayer::kFill)
            FillRegionWithPattern(band, place, layer.pattern, static_cast<int>(layer.rasterOperation), layer.region);
        else if (layer.picture)
            BlitRegion(DescribeBitmap(*layer.picture), band, 0, 0, place, layer.pattern, layer.rasterOperation,
                       layer.region);
    }
    if (!image.invert) return;
    // Whole bytes are flipped, including the unused bits at the end of a row.
    for (int32_t y = top; y < bottom; ++y)
        for (size_t i = 0; i < rowBytes; ++i) band.Row(y)[i] ^= 0xFF;
}

void ComposeRows(const BandImage& image, int32_t top, int32_t bottom, std::span<uint8_t> rows) {
    ComposeRows(image, top, bottom, rows.data(), (static_cast<size_t>(image.Width()) + 7) / 8);
}

Result<BitmapPtr> ComposeColorBand(BandImage& image, int bitsPerPixel) {
    // Most sheets are one picture.
    if (image.layers.size() == 1 && !image.invert) {
        const BandLayer& only = image.layers[0];
        // The layer's own bitmap is handed out without a copy, so writing to the result would
        // change the layer too. This holds only if the picture has the wanted depth and fills the
        // image exactly, and the page cuts nothing off.
        if (only.picture && only.picture->BitsPerPixel() == bitsPerPixel && only.rectangle == image.imageRect &&
            image.pageRect == image.imageRect)
            return only.picture;
    }
    auto made = DeviceBitmap::Create({.width = image.Width(), .height = image.Height(), .bitsPerPixel = bitsPerPixel});
    if (!made) return made;
    DeviceBitmap& bitmap = *made.Value();
    // White is 0xFF in greys and colours, the opposite of the one-bit rows.
    std::memset(bitmap.Bits(), 0xFF, bitmap.ByteCount());
    ComposeVisibleRegions(image);
    const AgeBitmap band = DescribeBitmap(bitmap);
    const size_t pixelBytes = static_cast<size_t>(bitsPerPixel) / 8;
    for (const BandLayer& layer : image.layers) {
        if (layer.picture) {
            // One-bit pictures fit on a sheet of either depth; others must match it, and the first
            // that does not ends the whole composition with an error.
            if (const int depth = layer.picture->BitsPerPixel(); depth != 1 && depth != bitsPerPixel)
                return Error{
                    Format("a picture of %d bits per pixel has no place on a sheet of %d.", depth, bitsPerPixel)};
            BlitMaskToColor(DescribeBitmap(*layer.picture), band, 0, 0, layer.rectangle, layer.region);
            continue;
        }
        // Layers without a picture become white here, whatever their pattern. The rectangle is
        // limited to the bitmap first, as it may reach beyond the sheet. Columns 10 to 30 at 24
        // bits start at byte 30 and take 60 bytes.
        RegionIterate(IntersectRects(layer.rectangle, band.Place()), layer.region, [&](const AgeRect& white) {
            for (int32_t y = white.top; y < white.bottom; ++y)
                std::memset(band.Row(y) + static_cast<size_t>(white.left) * pixelBytes, 0xFF,
                            static_cast<size_t>(white.right - white.left) * pixelBytes);
        });
    }
    if (image.invert)
        for (uint8_t& byte : std::span(bitmap.Bits(), bitmap.ByteCount())) byte ^= 0xFF;
    return made;
}
