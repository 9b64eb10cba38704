#pragma once

#include "drawing/engine/age_raster.h"

/// Three-operand raster operations: the third byte is the truth table over pattern, source and destination.
constexpr uint32_t kRopSrcCopy = 0xCC0020, kRopNotSrcCopy = 0x330008, kRopSrcPaint = 0xEE0086;

/// Copies one-bit pixels: the source's pixel (originX, originY) comes to the target rectangle's corner. Drawn are the
/// pixels that lie in the rectangle, the region, the target and the source. Both bitmaps may not overlap.
void BlitRegion(const AgeBitmap& source, const AgeBitmap& target, int32_t originX, int32_t originY,
                const AgeRect& rect, const AgeTile& tile, uint32_t rasterOperation, const AgeRegion& region);

/// The same for targets of 8 or 24 bits per pixel. Set pixels of a one-bit source blacken theirs; a source of the
/// target's depth is ANDed with it. Other depths draw nothing.
void BlitMaskToColor(const AgeBitmap& source, const AgeBitmap& target, int32_t originX, int32_t originY,
                     const AgeRect& rect, const AgeRegion& region);
