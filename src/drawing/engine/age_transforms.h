#pragma once

#include "drawing/engine/age_types.h"

/// Changes of whole one-bit bitmaps. The places of the bitmaps on the sheet don't matter, only their sizes. Pixels
/// without a place in the target are left out; pixels that the source has no value for become white.

void InvertBits(const AgeBitmap& bitmap);                // the bytes of every row
void MirrorBitsHorizontally(const AgeBitmap& bitmap);    // in place
void FlipRowsVertically(const AgeBitmap& bitmap);        // in place
void ClearRows(const AgeBitmap& bitmap);
void CopyRows(const AgeBitmap& source, const AgeBitmap& target);
void RotateBitsHalf(const AgeBitmap& source, const AgeBitmap& target);
/// (x, y) comes to (y, width - 1 - x).
void RotateBitsQuarter(const AgeBitmap& source, const AgeBitmap& target);
/// (x, y) comes to (height - 1 - y, x).
void RotateBitsQuarterBack(const AgeBitmap& source, const AgeBitmap& target);

/// Every pixel becomes factor x factor pixels; factor 2, 3 or 4.
void ExpandBits(const AgeBitmap& source, const AgeBitmap& target, int factor);
/// Every block of factor x factor pixels becomes one, black when any of them is. Factor 2 or 4; the blocks at the right
/// and lower edge may be smaller.
void ReduceBits(const AgeBitmap& source, const AgeBitmap& target, int factor);
/// Any size to any size. Enlarging repeats pixels, reducing keeps every black pixel.
void ScaleMonoBitmap(const AgeBitmap& source, const AgeBitmap& target);
/// The part of the scaled picture that lies at the target's place.
void ScaleMonoPart(const AgeBitmap& source, int32_t newWidth, int32_t newHeight, const AgeBitmap& target);
