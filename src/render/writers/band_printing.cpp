#include "render/writers/band_printing.h"

#include <algorithm>

#include "platform/rounding.h"

namespace {

constexpr int kBandRows = 400, kMostInches = 120;

}  // namespace

Status PrintBandToDC(BandImage& image, DeviceContext& printer) {
    const int width = image.Width(), height = image.Height();
    const DeviceCaps& caps = printer.GetDeviceCaps();
    if (width <= 0 || height <= 0 || caps.horzRes <= 0 || caps.vertRes <= 0)
        return Error{"there is no room on the page."};
    ComposeVisibleRegions(image);
    auto bitmap = DeviceBitmap::Create({.width = width, .height = -kBandRows, .bitsPerPixel = 1});
    if (!bitmap) return bitmap.Failure();
    DeviceBitmap& rows = *bitmap.Value();
    DeviceContext band;
    band.SelectBitmap(bitmap.Value());

    double scale = std::min(static_cast<double>(caps.horzRes) / width, static_cast<double>(caps.vertRes) / height);
    scale = std::min({scale, static_cast<double>(caps.logPixelsX) * kMostInches / width,
                      static_cast<double>(caps.logPixelsY) * kMostInches / height});
    const int left = static_cast<int>((caps.horzRes - width * scale) / 2);
    const int across = std::max(1, static_cast<int>(width * scale));

    const StretchMode before = printer.SetStretchBltMode(StretchMode::Halftone);
    bool drawn = true;
    for (int top = 0; drawn && top < height; top += kBandRows) {
        const int bottom = std::min(top + kBandRows, height);
        ComposeRows(image, top, bottom, rows.Row(0), rows.Stride());
        // Bands meet: each one ends where the next one starts.
        const int from = RoundToInt(top * scale), to = RoundToInt(bottom * scale);
        if (to > from)
            drawn = printer.StretchBlt(left, from, across, to - from, &band, 0, 0, width, bottom - top, kSrcCopy);
    }
    printer.SetStretchBltMode(before);
    return drawn ? Status() : Error{"the page can't be drawn."};
}
