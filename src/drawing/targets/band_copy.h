#pragma once

#include "platform/gdi/device_context.h"

/// What is copied, and how it joins the target's pixels.
struct BandSource {
    const uint8_t* bits =
        nullptr;  // 1, 4, 8 or 24 (blue, green, red) bits per pixel, bottom-up, rows padded to 4 bytes
    int bitsPerPixel = 0;
    std::span<const PaletteEntry> palette = {};
    int width = 0, height = 0;
};
struct BandBlend {
    int rasterOperation = 252;  // its low four bits are the table over source and target; 12 copies
    bool transparent = false;   // white source pixels leave the target as it is
    int method = 1;             // dither method on one-bit targets
    int contrast = 50;
};

/// Puts a window of a bitmap into a rectangle of the target (device pixels), at any scale: enlarging interpolates,
/// reducing averages; one-bit targets get dots. `windowY` counts from the bottom of the source. Respects the clip
/// region.
void BlitBitsToDC(DeviceContext& target, int x, int y, int width, int height, const BandSource& source, int windowX,
                  int windowY, int windowWidth, int windowHeight, const BandBlend& blend);
/// The same from the bitmap selected into another context, by error diffusion; its window counts from the bottom, too.
void BlitBitmapToDC(DeviceContext& target, int x, int y, int width, int height, const DeviceContext& source,
                    int windowX, int windowY, int windowWidth, int windowHeight, int rasterOperation, bool transparent,
                    int contrast);

/// True when white is the paper of the picture: for 1 and 24 bits always, for palettes when more than 0.5 % of the
/// pixels are white.
bool HasWhiteBackground(const BandSource& image);
