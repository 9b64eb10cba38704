#pragma once

#include <memory>
#include <span>
#include <string>

#include "drawing/plot.h"
#include "platform/result.h"

/// A scan of one bit per pixel; set bits are black.
struct CalsPicture {
    std::shared_ptr<_tagPlotImage> image;
    int dpi = 0;          // at least 1
    int orientation = 1;  // as in TIFF: 1 upright
};

/// Reads what the picture libraries can't: CALS files of type 2 and 1, tiled Group 4 files, and TIFF files with Group 4
/// or uncompressed tiles. Frames of TIFF files count from 0; others have one. Of damaged data the rest stays white.
Result<CalsPicture> ReadCalsFile(const std::string& path, int frame = 0);
/// The same for a file in memory.
Result<CalsPicture> DecodeCalsStream(std::span<const uint8_t> file, int frame = 0);
/// 0 when the chain of directories is broken.
int CountTiffFrames(std::span<const uint8_t> file);
