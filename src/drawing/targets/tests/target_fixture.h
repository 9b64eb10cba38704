#pragma once

#include <memory>

#include "drawing/targets/mdcage.h"
#include "drawing/targets/mdcgdi.h"

/// A target with its own white bitmap, mapped so that a logical unit is a tenth of a pixel.
template <class Target>
std::unique_ptr<Target> MakeTarget(int width, int height, int depth) {
    auto target = std::make_unique<Target>();
    target->Attach(std::move(CreateBitmapContext({.width = width, .height = height, .bitsPerPixel = depth}).Value()));
    target->PrepareTarget();
    target->SetMapping(
        {.windowExtX = width * 10, .windowExtY = height * 10, .viewportExtX = width, .viewportExtY = height});
    return target;
}

inline bool IsInked(const DeviceBitmap& bitmap, int x, int y) {
    return bitmap.ColorOf(bitmap.GetPixelValue(x, y)) != kWhite;
}

inline int CountInked(const DeviceBitmap& bitmap) {
    int count = 0;
    for (int y = 0; y < bitmap.Height(); ++y)
        for (int x = 0; x < bitmap.Width(); ++x) count += IsInked(bitmap, x, y);
    return count;
}

inline std::vector<uint8_t> BitsOf(const MDC& target) {
    const DeviceBitmap& bitmap = *target.GetCurrentBitmap();
    return {bitmap.Bits(), bitmap.Bits() + bitmap.ByteCount()};
}

/// Black in colour as well as in one bit.
inline MarkerAttributes BlackPen(int width, bool colour = false) {
    MarkerAttributes attributes;
    attributes.lineEnd = kEndRound;
    attributes.lineJoin = kJoinRound;
    attributes.width = width;
    attributes.greyLevel = 0;
    attributes.colourTarget = colour;
    return attributes;
}
