#pragma once

#include "platform/gdi/device_context.h"
#include "render/writers/band_image.h"

/// Stretches the sheet over the page of a printer: as large as it fits, at most 120 inches a side, in the middle of its
/// width and from the top.
Status PrintBandToDC(BandImage& image, DeviceContext& printer);
