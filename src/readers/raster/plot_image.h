#pragma once

#include <memory>

#include "drawing/plot.h"
#include "kits/pictures.h"

/// A picture's pixels, bottom row first. Null when the size is not usable; of a damaged one the rest is white, and
/// `damage` tells why.
std::shared_ptr<_tagPlotImage> ReadPlotImage(PictureReader& picture, Status& damage);
