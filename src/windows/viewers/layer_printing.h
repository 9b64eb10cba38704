#pragma once

#include "render/view/graphics_pipeline.h"

class DeviceContext;

/// The layer on its sheet, on one page of a desktop printer: turned when that suits the page better, made smaller when
/// the sheet is larger than the page, never enlarged.
Status PrintLayer(const CImageDrawState& layer, DeviceContext& page);
