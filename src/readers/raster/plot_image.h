#pragma once

#include <memory>

#include "drawing/plot.h"
#include "kits/pictures.h"

/// A picture's pixels, bottom row first; of a damaged one the rest is white. Null when the size is not usable.
std::shared_ptr<_tagPlotImage> ReadPlotImage(PictureReader& picture);
