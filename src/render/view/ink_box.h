#pragma once

#include <optional>

#include "platform/gdi/bitmap.h"

/// Where the ink of a picture lies.
struct InkBox {
    int minX = 0, minY = 0, maxX = 0, maxY = 0;      // pixels
    float left = 0, top = 0, right = 0, bottom = 0;  // half a pixel wider, inside the picture
};

/// For a picture with 1 bit per pixel, 1 = black. The noise filter passes over specks: only what is dense counts.
/// Nothing for a white picture, one of another depth or of fewer than three rows. The first and the last row are judged
/// by their neighbours, so that the edge of a scan is not taken for ink.
std::optional<InkBox> NoWhiteImageRect(const DeviceBitmap& picture, bool noiseFilter);
