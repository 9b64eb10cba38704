#pragma once

#include <functional>

#include "platform/result.h"
#include "render/writers/band_image.h"

/// Composes the sheet in strips and codes each by Group 4, on all processors. `put` gets them in order, on the calling
/// thread; its failure ends the work.
Status CodeStrips(const BandImage& image, int rowsPerStrip, const std::function<Status(std::span<const uint8_t>)>& put);

/// The whole sheet as one block.
std::vector<uint8_t> CodeSheet(const BandImage& image);
